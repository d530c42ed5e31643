import { type ViewStoreReads, ViewStoreRpc, type ViewStoreWrites } from "#common/rpc/model/ViewStoreRpc.ts";
import type { VarnixConnection } from "./VarnixConnection.ts";

/** The operations of a store, which the backend answers. */
type RemoteCalls<Operations> = {
  readonly [Name in keyof Operations]: Operations[Name] extends (arg: infer Arg) => infer Result
    ? (arg: Arg) => Promise<Result>
    : never;
};

/** The views that people share in a store outside of the model, which names it. Calls fail for a model without one. */
export class ConnectionViewStore {
  readonly reader: RemoteCalls<ViewStoreReads>;
  /** Others see each change at once. */
  readonly writer: RemoteCalls<ViewStoreWrites>;

  constructor(varnix: VarnixConnection) {
    const collectCalls = (names: readonly string[], forWrite: boolean) =>
      Object.fromEntries(
        names.map((name) => [
          name,
          (arg: unknown) => varnix.read.callViewStore(varnix.getRpcProps(), ViewStoreRpc.version, forWrite, name, arg),
        ]),
      );
    this.reader = collectCalls(ViewStoreRpc.reads, false) as RemoteCalls<ViewStoreReads>;
    this.writer = collectCalls(ViewStoreRpc.writes, true) as RemoteCalls<ViewStoreWrites>;
  }
}
