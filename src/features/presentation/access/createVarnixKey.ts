import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";

/** Names an open model in the common selection and in nodes of trees. */
export function createVarnixKey(varnix: Pick<VarnixConnection, "key" | "name">): string {
  return varnix.key || varnix.name;
}
