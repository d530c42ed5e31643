import type { BackendToRootMethods } from "#common/host/BackendToRootMethods.ts";
import { createCaller } from "#common/host/createCaller.ts";
import { rootChannel } from "#common/host/hostChannels.ts";
import { createMessageLink } from "#common/ipc/MessageLink.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";

const link = createMessageLink((text) => {
  if (!process.connected) throw new Error("The root process has ended");
  // The root may end while we send: callers learn it below.
  process.send?.({ link: text }, undefined, undefined, () => {});
}, UnexpectedErrors.handle);

process.on("message", (message: { readonly link?: unknown }) => {
  if (typeof message.link === "string") link.receive(message.link);
});
process.once("disconnect", () => link.disconnect("The root process has ended"));

/** Calls and events between this process and the root. */
export const rootConnection = link;

/** The root's methods for this process. */
export const callRoot = createCaller<BackendToRootMethods>((methodName, ...args) =>
  link.invoke(rootChannel, methodName, ...args),
);
