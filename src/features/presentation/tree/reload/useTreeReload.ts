/*
 * Listens for events that put a shown tree out of date, builds a new tree in the background and
 * hands it over once it is complete. The hooks for single events give `useReloadOn` a function
 * that adds a listener and returns its remover; `useReloadOn` runs it in an effect and keeps hold
 * of the reload under way. `startTreeReload` then makes a new data provider and lets `reloadTree`
 * carry over the state of the old model. Model and visible rows come from refs read at the event,
 * so a change of theirs does not restart the listening.
 */
import { type RefObject, useEffect, useMemo } from "react";
import type { Subscription } from "rxjs";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { createVarnixKey } from "#features/presentation/access/createVarnixKey.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import { getRulesetId } from "#features/presentation/requests/getRulesetId.ts";
import {
  PresentationTreeDataProvider,
  type PresentationTreeDataProviderProps,
} from "#features/presentation/tree/PresentationTreeDataProvider.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { TreeModelSource } from "#ui/tree/model/TreeModelSource.ts";
import { type RenderedItemsRange, reloadTree } from "./reloadTree.ts";

/**
 * The two belong together: the model source was filled by this very provider, so a loader for
 * later pages has to be made from both.
 */
export interface TreeReloadResult {
  readonly modelSource: TreeModelSource;
  readonly dataProvider: PresentationTreeDataProvider;
}

/** All members stay the same between renders: another one ends a reload. */
export interface TreeReloadProps {
  readonly dataProviderProps: PresentationTreeDataProviderProps;
  readonly pageSize: number;
  /** The tree as it is; none while there is nothing to reload. */
  readonly modelSource: RefObject<TreeModelSource | undefined>;
  /** Called with what takes the place of the old tree. */
  readonly onReload: (result: TreeReloadResult) => void;
  /** What people see of the tree. */
  readonly renderedItems: RefObject<RenderedItemsRange | undefined>;
}

/** Starts a reload when it is called. After a ruleset has changed, its id means the new one. */
type StartReload = (ruleset?: string) => void;

/** Loads a tree again after each change of what it shows. People go on seeing the old one meanwhile. */
export function useTreeReload(props: TreeReloadProps): void {
  // React needs the same hooks in the same order on each render, so conditions such as the one for
  // briefcases stand inside the effects and not around these calls.
  useModelSourceUpdateOnVarnixHierarchyUpdate(props);
  useModelSourceUpdateOnRulesetModification(props);
  useModelSourceUpdateOnRulesetVariablesChange(props);
  useModelSourceUpdateOnUnitSystemChange(props);
  useModelSourceUpdateOnBriefcaseUpdate(props);
}

export function useModelSourceUpdateOnVarnixHierarchyUpdate(props: TreeReloadProps): void {
  useReloadOn(props, ({ varnix, ruleset }, reload) => {
    const varnixKey = createVarnixKey(varnix);
    return Presentation.presentation.onVarnixHierarchyChanged.addListener((args) => {
      // Both have to match: the same ruleset may be shown for another connection, and the same
      // connection by another ruleset.
      if (args.rulesetId === getRulesetId(ruleset) && args.varnixKey === varnixKey) reload();
    });
  });
}

export function useModelSourceUpdateOnRulesetModification(props: TreeReloadProps): void {
  useReloadOn(props, ({ ruleset }, reload) =>
    Presentation.presentation.rulesets().onRulesetModified.addListener(({ id }) => {
      // Passing the id replaces the ruleset in the provider props. If they hold a whole ruleset
      // object, a reload without the id would ask with the old definition again.
      if (id === getRulesetId(ruleset)) reload(id);
    }),
  );
}

export function useModelSourceUpdateOnRulesetVariablesChange(props: TreeReloadProps): void {
  // Variables are kept per ruleset id, so changes for other rulesets do not arrive here and the
  // listener needs no check.
  useReloadOn(props, ({ ruleset }, reload) =>
    Presentation.presentation.vars(getRulesetId(ruleset)).onVariableChanged.addListener(() => reload()),
  );
}

export function useModelSourceUpdateOnUnitSystemChange(props: TreeReloadProps): void {
  // The unit system belongs to the whole application, so this event reloads the tree whatever its
  // ruleset or connection.
  useReloadOn(props, (_, reload) =>
    AppServices.quantityFormatter.onActiveFormattingUnitSystemChanged.addListener(() => reload()),
  );
}

export function useModelSourceUpdateOnBriefcaseUpdate(props: TreeReloadProps): void {
  useReloadOn(props, ({ varnix }, reload) => {
    // The effect calls the returned function when it ends, so a connection without these events
    // still has to give one that does nothing.
    if (!isBriefcase(varnix)) return () => {};
    const { onChangesPulled, onChangesPushed } = varnix.txns;
    // Both events lead to the same `reload`. If a push follows a pull while the tree is still
    // loading, the second event ends the first reload and starts over.
    const removers = [onChangesPulled, onChangesPushed].map((event) => event.addListener(() => reload()));
    return () => {
      for (const remove of removers) remove();
    };
  });
}

/**
 * Narrows the type as well, which is what allows `txns` to be read after the check.
 */
const isBriefcase = (varnix: VarnixConnection): varnix is BriefcaseConnection => varnix.isBriefcaseConnection();

/** Reloads the tree at each event. A newer reload cancels an older one. */
function useReloadOn(
  { dataProviderProps, pageSize, modelSource, onReload, renderedItems }: TreeReloadProps,
  listen: (props: PresentationTreeDataProviderProps, reload: StartReload) => () => void,
): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is another function each time, and does the same
  useEffect(() => {
    let running: Subscription | undefined;
    // The listener outlives many renders, so it takes the refs' values at the event and not when
    // it was added.
    const removeListener = listen(dataProviderProps, (ruleset) => {
      if (!modelSource.current) return;
      // Has to come before the next start: otherwise the older reload could finish later and put
      // its outdated tree in place of the newer one.
      running?.unsubscribe();
      running = startTreeReload({
        dataProviderProps: ruleset === undefined ? dataProviderProps : { ...dataProviderProps, ruleset },
        pageSize,
        modelSource: modelSource.current,
        renderedItems: renderedItems.current,
        onReload,
      });
    });
    // Runs when a prop changes or the component goes away. Without the second step a reload under
    // way could still call an `onReload` that belongs to the earlier props.
    return () => {
      removeListener();
      running?.unsubscribe();
    };
  }, [dataProviderProps, pageSize, modelSource, onReload, renderedItems]);
}

/**
 * Holds plain values where `TreeReloadProps` has refs, as they are fixed for one reload at the
 * moment it starts.
 */
export interface StartTreeReloadProps extends Pick<TreeReloadProps, "dataProviderProps" | "pageSize" | "onReload"> {
  readonly modelSource: TreeModelSource;
  readonly renderedItems: RenderedItemsRange | undefined;
}

export function startTreeReload({
  dataProviderProps,
  pageSize,
  modelSource,
  renderedItems,
  onReload,
}: StartTreeReloadProps): Subscription {
  const dataProvider = new PresentationTreeDataProvider(dataProviderProps);
  // The provider gets the same page size as the loader inside `reloadTree`, so that both divide a
  // level into the same pages.
  dataProvider.pagingSize = pageSize;
  return reloadTree(modelSource.getModel(), dataProvider, pageSize, renderedItems).subscribe({
    // Comes at most once, with the finished tree. After a failure it does not come at all, and the
    // owner keeps the old tree.
    next: (reloaded) => onReload({ modelSource: reloaded, dataProvider }),
    error: UnexpectedErrors.handle,
  });
}

export interface TreeLoaderReloadProps extends Omit<TreeReloadProps, "modelSource" | "onReload"> {
  /**
   * Takes the place of any ruleset given in `dataProviderProps`.
   */
  readonly rulesetId: string;
  readonly modelSource: TreeModelSource;
  readonly setTreeNodeLoaderState: TreeReloadProps["onReload"];
}

/** Like `useTreeReload`, for owners that hold a loader of their own. */
export function useTreeLoaderReload(props: TreeLoaderReloadProps): void {
  const { dataProviderProps, rulesetId, modelSource, setTreeNodeLoaderState, ...others } = props;
  // Without the memo this would be a new object on each render, which would end the running reload
  // and add all listeners anew.
  const ownProps = useMemo(() => ({ ...dataProviderProps, ruleset: rulesetId }), [dataProviderProps, rulesetId]);
  // Gives a plain model source the shape of a ref. Another source makes another object, so the
  // listening starts again with it.
  const source = useMemo(() => ({ current: modelSource }), [modelSource]);
  useTreeReload({
    ...others,
    dataProviderProps: ownProps,
    modelSource: source,
    onReload: setTreeNodeLoaderState,
  });
}
