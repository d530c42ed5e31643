/*
 * Makes connections that have no backend file behind them, and announces each through the same
 * `onOpen` event as others.
 */
import type { VarnixProps } from "#common/element/VarnixProps.ts";
import { Guid } from "#core/ids/Guid.ts";
import { VarnixConnection } from "./VarnixConnection.ts";

export type BlankConnectionProps = Omit<VarnixProps, "rootSubject"> & { readonly name: string };

/** A connection without a model, for maps and reality data alone. */
export class BlankConnection extends VarnixConnection {
  static create(props: BlankConnectionProps): BlankConnection {
    // The name doubles as that of the root subject, and the key is new for each connection.
    const connection = new BlankConnection({ ...props, rootSubject: { name: props.name }, key: Guid.createValue() });
    VarnixConnection.onOpen.raiseEvent(connection);
    return connection;
  }

  override get isBlank(): boolean {
    return true;
  }
}
