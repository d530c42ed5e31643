import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import { type FrameworkState, isFrameworkState } from "#ui/stage/state/FrameworkState.ts";
import { UiFramework } from "./UiFramework.ts";

type State = Readonly<Record<string, unknown>>;

/** What a component gets that a library connects to the application's state container. */
export interface VarnixProps {
  /** The open model. */
  readonly varnixConnection?: VarnixConnection;
  /** The same. */
  readonly varnix?: VarnixConnection;
}

export interface VarnixAndViewProps extends VarnixProps {
  /** What views show that aren't given a view of their own. */
  readonly viewState?: ViewState;
}

/** Returns a function that gives a connected component the open model, and what `mapStateToProps` has for it. */
export function varnixMapStateToProps<OwnProps extends object, Props extends object>(
  mapStateToProps?: (state: State, ownProps: OwnProps) => Props,
) {
  return (state: State, ownProps: OwnProps) => ({
    ...getVarnixProps(findSlice(state)),
    ...mapStateToProps?.(state, ownProps),
  });
}

/**
 * Like `varnixMapStateToProps`, with the default view too. `mapStateToProps` gets all that, and decides what is handed on.
 */
export function varnixAndViewMapStateToProps<OwnProps extends object, Props extends object>(
  mapStateToProps?: (state: State, ownProps: OwnProps & VarnixAndViewProps) => Props,
) {
  return (state: State, ownProps: OwnProps): Partial<Props> | (OwnProps & VarnixAndViewProps) => {
    const slice = findSlice(state);
    if (!slice) return {};
    const props = { ...ownProps, ...getVarnixProps(slice), viewState: slice.sessionState.defaultViewState };
    return mapStateToProps ? mapStateToProps(state, props) : props;
  };
}

function findSlice(state: State): FrameworkState | undefined {
  const slice = state[UiFramework.frameworkStateKey];
  return isFrameworkState(slice) ? slice : undefined;
}

function getVarnixProps(slice: FrameworkState | undefined): VarnixProps {
  const varnixConnection = slice?.sessionState.varnixConnection;
  return slice ? { varnixConnection, varnix: varnixConnection } : {};
}
