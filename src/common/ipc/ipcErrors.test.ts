/*
 * Follows errors on their way between processes: serializing copies them to plain data, the
 * dispatcher decides at each failure whether the stack goes along, and rebuilding makes an error
 * object from the data again.
 */
import { describe, expect, test } from "vitest";
import { BackendError } from "#common/rpc/BackendError.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { createIpcDispatcher } from "./createIpcDispatcher.ts";
import { rebuildIpcError, type SerializedError, serializeIpcError } from "./ipcErrors.ts";

describe("errors over IPC", () => {
  test("keep what travels, and cut what contains itself", () => {
    const shared = [1];
    const cycle: unknown[] = [2];
    // Copying drops an object only where it lies inside itself, so `shared` comes twice in full,
    // while the inner `cycle` leaves an undefined slot: [2, undefined].
    cycle.push(cycle);
    const error = Object.assign(new Error("no"), { shared, again: shared, cycle, act: () => {}, big: 1n });
    expect(serializeIpcError(error, false)).toEqual({
      error: { name: "Error", message: "no", shared: [1], again: [1], cycle: [2, undefined] },
    });
  });

  test("keep number and message when their metadata can't be read", () => {
    // The getter throws while metadata is copied. By then the error's own members, such as the
    // number, are already in the description, and the message is set after the catch.
    const metadata = {
      get size() {
        throw new Error("unreadable");
      },
    };
    const error = new VarnixError(VarnixStatus.NotFound, "Nothing there", metadata);
    expect(serializeIpcError(error, false)).toMatchObject({
      error: { errorNumber: VarnixStatus.NotFound, message: "Nothing there" },
    });
  });

  test("the stack travels when the switch says so at that moment", async () => {
    let includeStack = true;
    const fail = () => Promise.reject(new Error("no"));
    const dispatch = createIpcDispatcher({ fail }, "lamps", () => includeStack);
    expect(await dispatch("fail")).toHaveProperty("error.stack");
    includeStack = false;
    expect(await dispatch("fail")).not.toHaveProperty("error.stack");
  });

  test("become errors of the wanted class, with number, name, message and metadata", () => {
    const thrown = new VarnixError(VarnixStatus.NotFound, "Nothing there", { id: "0x1" });
    // The JSON round trip leaves only what survives as text.
    const { error } = JSON.parse(JSON.stringify(serializeIpcError(thrown, false))) as { error: SerializedError };
    const rebuilt = rebuildIpcError(error, BackendError);
    expect(rebuilt).toBeInstanceOf(BackendError);
    expect(rebuilt).toMatchObject({ errorNumber: VarnixStatus.NotFound, name: "NotFound", message: "Nothing there" });
    expect(rebuilt).toHaveProperty("getMetaData");
    expect((rebuilt as BackendError).getMetaData()).toEqual({ id: "0x1" });
    // A message that is no string gives way to the default text, and is kept out of the members
    // that would overwrite it.
    expect(rebuildIpcError({ message: 5 } as unknown as SerializedError).message).toBe("unknown error");
  });
});
