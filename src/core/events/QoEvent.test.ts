/*
 * Exercises the list of listeners while raises are nested or change it, and the path of a failure
 * from a listener through `UnexpectedErrors` to its handler and trackers. Handler and trackers are
 * static state, so the tests that replace or add them restore them at the end.
 */
import { describe, expect, onTestFinished, test } from "vitest";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { AsyncQoEvent } from "./AsyncQoEvent.ts";
import { QoEvent } from "./QoEvent.ts";

/** Collects what reaches the handler of unexpected errors until the test ends. */
function catchUnexpected(): unknown[] {
  const caught: unknown[] = [];
  const previous = UnexpectedErrors.setHandler((error) => caught.push(error));
  onTestFinished(() => {
    UnexpectedErrors.setHandler(previous);
  });
  return caught;
}

describe("QoEvent", () => {
  test("listeners may remove themselves and others, and add some, during a raise", () => {
    const event = new QoEvent<(n: number) => void>();
    const calls: string[] = [];
    const removeFirst = event.addListener((n) => {
      calls.push(`first ${n}`);
      removeFirst();
      removeSecond();
      event.addListener((m) => calls.push(`added ${m}`));
      // Entries removed during a raise are only marked and still count: three from before and the
      // one just added make 4.
      expect(event.numberOfListeners).toBe(4);
    });
    const removeSecond = event.addListener((n) => calls.push(`second ${n}`));
    event.addListener((n) => calls.push(`third ${n}`));

    event.raiseEvent(1);
    // The end of the raise dropped the two marked entries, which leaves `third` and `added`.
    expect(event.numberOfListeners).toBe(2);
    event.raiseEvent(2);
    expect(calls).toEqual(["first 1", "third 1", "third 2", "added 2"]);
  });

  test("a listener for one raise isn't called by a raise from within", () => {
    const event = new QoEvent();
    let calls = 0;
    event.addOnce(() => {
      calls++;
      // The entry was released before this call, so the inner raise skips it. Released afterwards,
      // it would call itself without end.
      event.raiseEvent();
    });
    event.raiseEvent();
    event.raiseEvent();
    expect(calls).toBe(1);
    expect(event.numberOfListeners).toBe(0);
  });

  test("clear stops the running raise", () => {
    const event = new QoEvent();
    const calls: string[] = [];
    event.addListener(() => {
      // The running raise keeps the old array, whose entries have just lost their listeners, while
      // the next line adds to a new one.
      event.clear();
      event.addListener(() => calls.push("added"));
    });
    event.addListener(() => calls.push("cleared"));
    event.raiseEvent();
    expect(calls).toEqual([]);
    event.raiseEvent();
    expect(calls).toEqual(["added"]);
  });

  test("a listener is called on its scope, and removed with it", () => {
    const event = new QoEvent();
    const called: unknown[] = [];
    function listener(this: unknown) {
      called.push(this);
    }
    const [a, b] = [{ id: "a" }, { id: "b" }];
    event.addListener(listener, a);
    event.addListener(listener, b);
    // Without a scope the search is for an entry whose scope is `undefined`, and neither has that.
    expect(event.removeListener(listener)).toBe(false);
    expect(event.removeListener(listener, a)).toBe(true);
    event.raiseEvent();
    expect(called).toEqual([b]);
    expect([event.has(listener, a), event.has(listener, b)]).toEqual([false, true]);
  });

  test("a listener's error is reported once, and the others still run", () => {
    const caught = catchUnexpected();
    const event = new QoEvent();
    let calls = 0;
    event.addListener(() => {
      throw new Error("x");
    });
    event.addListener(() => calls++);
    event.raiseEvent();
    expect([caught, calls]).toEqual([[new Error("x")], 1]);
  });

  test("stays usable after an error that escaped it", () => {
    catchUnexpected();
    // Takes the place of the collecting handler, so that the error leaves `raiseEvent`. The
    // cleanup in `catchUnexpected` still puts the first handler back.
    UnexpectedErrors.setHandler(UnexpectedErrors.reThrowImmediate);
    const event = new QoEvent();
    event.addOnce(() => {
      throw new Error("x");
    });
    expect(() => event.raiseEvent()).toThrow("x");
    expect(event.numberOfListeners).toBe(0);
  });

  test("reports the failure of an asynchronous listener", async () => {
    const caught = catchUnexpected();
    const event = new AsyncQoEvent<() => Promise<void>>();
    event.addListener(() => Promise.reject(new Error("late")));
    event.raiseEvent();
    // The rejection is reported in a microtask queued during the raise, so it has run by the time
    // this await resumes.
    await Promise.resolve();
    expect(caught).toEqual([new Error("late")]);
  });
});

describe("UnexpectedErrors", () => {
  test("telemetry sees each error until its own remover is called, whatever other trackers do", () => {
    catchUnexpected();
    const seen: unknown[] = [];
    const track = (error: unknown) => {
      seen.push(error);
      // `handle` swallows this, so the second tracker still gets the error.
      throw new Error("tracker");
    };
    const removers = [UnexpectedErrors.addTelemetry(track), UnexpectedErrors.addTelemetry(track)];
    onTestFinished(() => {
      for (const remove of removers) remove();
    });
    UnexpectedErrors.handle(1);
    removers[0]();
    // The second call finds its wrapper gone and leaves the other tracker alone, though both wrap
    // the same function.
    removers[0]();
    UnexpectedErrors.handle(2);
    UnexpectedErrors.handle(3, false);
    // Error 1 reaches both trackers, 2 the remaining one, and 3 none, as `false` skips telemetry.
    expect(seen).toEqual([1, 1, 2]);
  });
});
