/*
 * Checks that `disconnect` silences calls still being handled, while handlers stay and unreadable
 * text only reaches `onError`.
 */
import { expect, test } from "vitest";
import { createMessageLink } from "./MessageLink.ts";

test("a new page gets no answers to the calls of the one before, and what can't be read hurts nobody", async () => {
  const posted: string[] = [];
  const errors: unknown[] = [];
  const link = createMessageLink(
    (text) => posted.push(text),
    (error) => errors.push(error),
  );
  const lamp = Promise.withResolvers<string>();
  link.handle("lamp", () => lamp.promise);
  const heater = Promise.withResolvers<string>();
  link.handle("heater", () => heater.promise);
  link.handle("door", () => "open");
  link.receive('{"kind":"invoke","channel":"lamp","id":1}');
  link.receive('{"kind":"invoke","channel":"heater","id":1}');
  link.disconnect("The page has gone");
  // The first fails in `JSON.parse`, the second when `deliver` destructures null: one error each,
  // hence two below.
  for (const text of ["{", "null"]) link.receive(text);
  lamp.resolve("lit");
  heater.reject(new Error("No gas"));
  // Reuses id 1, as a new page counts from 1 again; a late "lit" would pass for this answer.
  link.receive('{"kind":"invoke","channel":"door","id":1}');
  // Answers are posted in microtasks, which have run by then.
  await new Promise(setImmediate);
  expect(posted).toEqual(['{"kind":"result","id":1,"args":["open"]}']);
  expect(errors).toHaveLength(2);
});
