/*
 * Shows the content of a filter dialog: a progress indicator while the properties source loads,
 * then the filter builder with its buttons. The source is given directly or as a function, which
 * an effect calls. The builder reports each change of its filter, which is kept in state here,
 * drawn as a result count and handed over on apply. Reset replaces the builder with a new, empty
 * one.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import type { Descriptor } from "#features/presentation/content/Descriptor.ts";
import {
  PresentationInstanceFilterBuilder,
  type PresentationInstanceFilterBuilderHandle,
} from "#features/presentation/filter/builder/PresentationInstanceFilterBuilder.tsx";
import type { PresentationInstanceFilterInfo } from "#features/presentation/filter/PresentationInstanceFilter.ts";
import { useDelay } from "#features/presentation/filter/useDelay.ts";
import type { Key } from "#features/presentation/keys/Key.ts";
import { usePresentationTranslation } from "#features/presentation/presentationTexts.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { Dialog } from "#ui/kit/overlay/Dialog.tsx";
import { ProgressRadial } from "#ui/kit/progress/ProgressRadial.tsx";

/** What the instances look like that are filtered. */
export interface PresentationInstanceFilterPropertiesSource {
  readonly descriptor: Descriptor;
  /** What the descriptor was made for. */
  readonly inputKeys?: readonly Key[];
}

/**
 * Should stay the same function between renders, because a new one starts loading again.
 */
type GetPropertiesSource = () => Promise<PresentationInstanceFilterPropertiesSource>;

interface LoadedContentProps {
  readonly varnix: VarnixConnection;
  /** Only the first value is used. */
  readonly initialFilter?:
    | PresentationInstanceFilterInfo
    | ((descriptor: Descriptor) => PresentationInstanceFilterInfo | undefined)
    | undefined;
  /** Draws how much a filter finds. */
  readonly filterResultsCountRenderer?: (filter: PresentationInstanceFilterInfo) => ReactNode;
  /** Called with nothing to have no filter any more. */
  readonly onApply: (filter: PresentationInstanceFilterInfo | undefined) => void;
  readonly onClose: () => void;
}

export interface FilterDialogContentProps extends LoadedContentProps {
  /**
   * With undefined the dialog stays empty, without a progress indicator.
   */
  readonly propertiesSource: PresentationInstanceFilterPropertiesSource | GetPropertiesSource | undefined;
}

/** The dialog below its title: a builder, as soon as it is known what it can offer. */
export function FilterDialogContent({ propertiesSource, ...content }: FilterDialogContentProps) {
  const { propertiesSource: source, isLoading } = useDelayLoadedPropertiesSource(propertiesSource);
  if (isLoading) return <DelayedCenteredProgressRadial />;
  // This is also the first render for a function, before the effect has started to load.
  if (!source) return null;
  return (
    <LoadedFilterDialogContent {...content} descriptor={source.descriptor} descriptorInputKeys={source.inputKeys} />
  );
}

function DelayedCenteredProgressRadial() {
  // The indicator appears only after a delay, so that it doesn't flash when loading is quick; the
  // element around it is there from the start.
  const isShown = useDelay();
  return (
    <div className="presentation-instance-filter-loading">
      {isShown && <ProgressRadial indeterminate size="large" />}
    </div>
  );
}

interface LoadingState {
  readonly propertiesSource: PresentationInstanceFilterPropertiesSource | undefined;
  readonly isLoading: boolean;
}

/** Loads what is given by a function. Its failure is thrown for the error boundary around. */
export function useDelayLoadedPropertiesSource(given: FilterDialogContentProps["propertiesSource"]): LoadingState {
  // A source given directly is there on the first render already, so the builder doesn't have to
  // wait for the effect.
  const [state, setState] = useState<LoadingState & { readonly failure?: { readonly error: unknown } }>(() => ({
    propertiesSource: typeof given === "function" ? undefined : given,
    isLoading: false,
  }));
  useEffect(() => {
    // Takes over a source that is given directly in place of an earlier one.
    if (typeof given !== "function") return setState({ propertiesSource: given, isLoading: false });
    // Belongs to this run of the effect only. When another source is given or the dialog goes
    // away, a late result or failure of the old call is dropped and can't replace the newer state.
    let isWanted = true;
    setState({ propertiesSource: undefined, isLoading: true });
    given().then(
      (propertiesSource) => isWanted && setState({ propertiesSource, isLoading: false }),
      (error: unknown) => isWanted && setState({ propertiesSource: undefined, isLoading: false, failure: { error } }),
    );
    return () => {
      isWanted = false;
    };
  }, [given]);
  // An error boundary catches only what is thrown while rendering, so the rejection is kept in
  // state and thrown here.
  if (state.failure) throw state.failure.error;
  return state;
}

/** Returns the filter that the builder begins with. */
export function useInitialFilter({
  descriptor,
  initialFilter,
}: Pick<LoadedContentProps, "initialFilter"> & {
  readonly descriptor: Descriptor;
}): PresentationInstanceFilterInfo | undefined {
  // The initializer of the state runs only on mounting, so later values of the prop, or another
  // descriptor, don't change what people have begun to edit.
  const [filter] = useState(() => (typeof initialFilter === "function" ? initialFilter(descriptor) : initialFilter));
  return filter;
}

interface LoadedFilterDialogContentProps extends LoadedContentProps {
  readonly descriptor: Descriptor;
  readonly descriptorInputKeys: readonly Key[] | undefined;
}

function LoadedFilterDialogContent(props: LoadedFilterDialogContentProps) {
  const { varnix, descriptor, descriptorInputKeys, filterResultsCountRenderer, onApply, onClose } = props;
  const initialFilter = useInitialFilter(props);
  // Serves as the key of the builder: a new number makes React discard the builder with all its
  // state and mount another. From 1 on the initial filter isn't passed any more, so a reset leads
  // to no rules instead of back to the beginning.
  const [resetCount, setResetCount] = useState(0);
  // What the builder reported last; undefined if it has no filter to report. Applying then passes
  // undefined on, which removes the filter.
  const [filter, setFilter] = useState<PresentationInstanceFilterInfo>();
  // Gives access to the check of the rules, which is needed only at the moment of applying.
  const builder = useRef<PresentationInstanceFilterBuilderHandle>(null);
  const content = useRef<HTMLDivElement>(null);
  // The dialog was open before there was anything to do in it.
  useEffect(() => content.current?.querySelector<HTMLElement>("fieldset input")?.focus(), []);
  return (
    <>
      <Dialog.Content ref={content} className="presentation-instance-filter-content">
        <PresentationInstanceFilterBuilder
          key={resetCount}
          ref={builder}
          varnix={varnix}
          descriptor={descriptor}
          descriptorInputKeys={descriptorInputKeys}
          initialFilter={resetCount === 0 ? initialFilter : undefined}
          onInstanceFilterChanged={setFilter}
        />
      </Dialog.Content>
      <Dialog.ButtonBar className="presentation-instance-filter-bar">
        <div className="presentation-instance-filter-count" role="status">
          {filter && filterResultsCountRenderer?.(filter)}
        </div>
        <ToolbarButtonsRenderer
          // A rule that lacks something would be lost: people see what is missing instead.
          handleApply={() => builder.current?.checkRules() && onApply(filter)}
          handleClose={onClose}
          handleReset={() => setResetCount(resetCount + 1)}
        />
      </Dialog.ButtonBar>
    </>
  );
}

export interface ToolbarButtonsRendererProps {
  readonly handleApply: () => void;
  readonly handleClose: () => void;
  readonly handleReset: () => void;
}

/**
 * Knows nothing of the filter: whether applying goes ahead is decided in the handler that it gets.
 */
export function ToolbarButtonsRenderer({ handleApply, handleClose, handleReset }: ToolbarButtonsRendererProps) {
  const { translate } = usePresentationTranslation();
  return (
    <>
      <Button
        className="presentation-instance-filter-dialog-apply-button"
        styleType="high-visibility"
        onClick={handleApply}
      >
        {translate("instance-filter-builder.apply")}
      </Button>
      <Button className="presentation-instance-filter-dialog-close-button" onClick={handleClose}>
        {translate("instance-filter-builder.cancel")}
      </Button>
      <Button className="presentation-instance-filter-dialog-reset-button" styleType="borderless" onClick={handleReset}>
        {translate("instance-filter-builder.reset")}
      </Button>
    </>
  );
}
