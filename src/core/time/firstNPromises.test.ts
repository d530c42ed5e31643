import { expect, test } from "vitest";
import { firstNPromises } from "./firstNPromises.ts";

const never = new Promise<string>(() => {});
const later = (value: string) => new Promise<string>((resolve) => setImmediate(resolve, value));

test("answers the first values in the order in which they came", async () => {
  const tooLate = () => Promise.reject(new Error("too late"));
  const promises = [later("b"), never, Promise.resolve("a"), later("c").then(tooLate)];
  expect(await firstNPromises(2, promises)).toEqual(["a", "b"]);
  await expect(firstNPromises(2, [Promise.resolve("a"), Promise.reject(new Error("in time")), never])).rejects.toThrow(
    "in time",
  );
  for (const n of [0, -1, 3, Number.NaN]) {
    await expect(firstNPromises(n, [never, never])).rejects.toThrow(RangeError);
  }
});
