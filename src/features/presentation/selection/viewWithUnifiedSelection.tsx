import { type ComponentType, createContext, memo, type NamedExoticComponent, useContext, useEffect } from "react";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { type HeldSelectionHandler, holdSelectionHandler } from "./unifiedSelection.ts";

/** Keeps what is selected in the views of a model the same as everywhere else. */
export class ViewportSelectionHandler implements Disposable {
  private connection: VarnixConnection;
  private held: HeldSelectionHandler;

  constructor({ varnix }: { readonly varnix: VarnixConnection }) {
    this.connection = varnix;
    this.held = holdSelectionHandler(varnix);
  }

  get varnix(): VarnixConnection {
    return this.connection;
  }

  /** Goes on with another model. */
  set varnix(varnix: VarnixConnection) {
    if (varnix === this.connection) return;
    this.held[Symbol.dispose]();
    this.connection = varnix;
    this.held = holdSelectionHandler(varnix);
  }

  /** Shows in the views what is selected now. */
  applyCurrentSelection(): Promise<void> {
    return this.held.handler.applyCurrentHiliteSet();
  }

  [Symbol.dispose](): void {
    this.held[Symbol.dispose]();
  }
}

/** Gives one handler to several views, which then make none of their own. */
export const ViewportSelectionHandlerContext = createContext<ViewportSelectionHandler | undefined>(undefined);

/** Returns a component that shows a view and takes part in the common selection as long as it is there. */
export function viewWithUnifiedSelection<P extends { readonly varnix: VarnixConnection }>(
  ViewportComponent: ComponentType<P>,
): NamedExoticComponent<P> {
  function WithUnifiedSelection(props: P) {
    const { varnix } = props;
    const supplied = useContext(ViewportSelectionHandlerContext);
    useEffect(() => {
      const handler = supplied ?? new ViewportSelectionHandler({ varnix });
      handler.varnix = varnix;
      void handler.applyCurrentSelection();
      return supplied ? undefined : () => handler[Symbol.dispose]();
    }, [supplied, varnix]);
    return <ViewportComponent {...props} />;
  }
  const { displayName = ViewportComponent.name || "Component" } = ViewportComponent;
  WithUnifiedSelection.displayName = `WithUnifiedSelection(${displayName})`;
  return memo<P>(WithUnifiedSelection);
}
