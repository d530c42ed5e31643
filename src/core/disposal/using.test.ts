import { describe, expect, test } from "vitest";
import { DisposableList } from "./DisposableList.ts";
import { using } from "./using.ts";

describe("using", () => {
  const makeResources = () => {
    const log: string[] = [];
    const [a, b] = ["a", "b"].map((name) => ({ name, dispose: () => void log.push(name) }));
    return { log, a, b };
  };

  test("disposes after a result and after an error", () => {
    const { log, a, b } = makeResources();
    expect(using([a, b], (first, second) => first.name + second.name + log.length)).toBe("ab0");
    expect(log).toEqual(["a", "b"]);
    const fail = () => {
      throw new Error("x");
    };
    expect(() => using(a, fail)).toThrow("x");
    expect(log).toEqual(["a", "b", "a"]);
  });

  test("disposes once a promise settles", async () => {
    const { log, a } = makeResources();
    const { promise, reject } = Promise.withResolvers<void>();
    const result = using(a, () => promise);
    await Promise.resolve();
    expect(log).toEqual([]);
    reject(new Error("x"));
    await expect(result).rejects.toThrow("x");
    expect(log).toEqual(["a"]);
  });

  test("a list disposes objects and calls functions, in order", () => {
    const { log, a, b } = makeResources();
    const list = new DisposableList([b, () => log.push("function"), a]);
    list.remove(b);
    list.dispose();
    expect(log).toEqual(["function", "a"]);
  });
});
