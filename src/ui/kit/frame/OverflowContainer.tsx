import {
  type ComponentPropsWithRef,
  createContext,
  type ReactNode,
  useCallback,
  useEffect,
  useLayoutEffect,
  useReducer,
  useRef,
} from "react";
import { getOwnerDocument } from "#ui/kit/foundation/documents.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import { useResizeObserver } from "#ui/kit/foundation/useResizeObserver.ts";
import { useSafeContext } from "#ui/kit/foundation/useSafeContext.ts";
import { useOwnWindow } from "#ui/kit/theme/useOwnWindow.ts";

const STARTING_MAX_ITEMS_COUNT = 32;

interface OverflowState {
  readonly itemsCount: number;
  /** How many slots are shown. The element for the hidden items takes one of them. */
  readonly visibleCount: number;
  readonly isStabilized: boolean;
  /** The largest count that is known to fit, and the smallest that may be the largest. */
  readonly minGuess?: number;
  readonly maxGuess?: number;
}

type OverflowAction =
  | { readonly type: "measured"; readonly overflows: boolean }
  | { readonly type: "restart"; readonly itemsCount: number }
  | { readonly type: "resized" };

export function overflowGuessReducerInitialState({ itemsCount }: { readonly itemsCount: number }): OverflowState {
  const maxGuess = Math.min(itemsCount, STARTING_MAX_ITEMS_COUNT);
  return { itemsCount, visibleCount: maxGuess, isStabilized: false, minGuess: 0, maxGuess };
}

/** Halves the range of counts with each measurement, until the largest one that fits is found. */
function overflowGuessReducer(state: OverflowState, action: OverflowAction): OverflowState {
  if (action.type === "restart") return overflowGuessReducerInitialState(action);
  const { itemsCount, visibleCount, isStabilized, minGuess = 0, maxGuess = itemsCount } = state;
  // From the present count on, so that the element for the hidden items stays, and keeps the focus.
  if (action.type === "resized")
    return { itemsCount, visibleCount, isStabilized: false, minGuess: 0, maxGuess: itemsCount };
  if (isStabilized) return state;
  if (!action.overflows && visibleCount === maxGuess) {
    if (maxGuess === itemsCount || minGuess > 0) return { itemsCount, visibleCount, isStabilized: true };
    const next = Math.min(maxGuess * 2, itemsCount);
    return { ...state, visibleCount: next, maxGuess: next };
  }
  const low = action.overflows ? minGuess : visibleCount;
  const high = action.overflows ? visibleCount - 1 : maxGuess;
  // One slot always shows, however narrow the container is.
  if (high <= Math.max(low, 1)) return { itemsCount, visibleCount: Math.max(low, 1), isStabilized: true };
  return { ...state, visibleCount: Math.ceil((low + high) / 2), minGuess: low, maxGuess: high };
}

interface OverflowContextValue {
  readonly visibleCount: number;
  readonly itemsCount: number;
}
const OverflowContext = createContext<OverflowContextValue | undefined>(undefined);
OverflowContext.displayName = "OverflowContainer";

export interface OverflowContainerProps extends ComponentPropsWithRef<"div"> {
  readonly itemsCount: number;
  readonly overflowOrientation?: "horizontal" | "vertical";
}

/** Finds out how many of its items fit, and tells it to what is drawn inside. */
export function OverflowContainer({
  itemsCount,
  overflowOrientation = "horizontal",
  ref,
  ...attributes
}: OverflowContainerProps) {
  const element = useRef<HTMLDivElement>(null);
  const [state, dispatch] = useReducer(overflowGuessReducer, { itemsCount }, overflowGuessReducerInitialState);
  const { visibleCount, isStabilized } = state;
  /** The size for which the count holds. The first report may already be of another one. */
  const measuredSize = useRef("");
  const onResize = useCallback(() => {
    if (element.current && getSize(element.current) !== measuredSize.current) dispatch({ type: "resized" });
  }, []);
  const [observe] = useResizeObserver<HTMLDivElement>(onResize);
  useLayoutEffect(() => dispatch({ type: "restart", itemsCount }), [itemsCount]);
  // Before the browser paints: nobody sees the guesses.
  useLayoutEffect(() => {
    if (!element.current) return;
    const { scrollWidth, clientWidth, scrollHeight, clientHeight } = element.current;
    const overflows = overflowOrientation === "vertical" ? scrollHeight > clientHeight : scrollWidth > clientWidth;
    if (!isStabilized) {
      measuredSize.current = getSize(element.current);
      dispatch({ type: "measured", overflows });
    }
    // What is in it has grown. A single slot may be too long, however often it is measured.
    else if (overflows && visibleCount > 1) dispatch({ type: "resized" });
  });
  const view = useOwnWindow();
  const [, measureAgain] = useReducer((count: number) => count + 1, 0);
  // Items can appear and grow without this container being drawn again.
  useEffect(() => {
    const container = element.current;
    if (!container) return;
    const sizes = new view.ResizeObserver(measureAgain);
    const watchItems = () => {
      sizes.disconnect();
      for (const item of container.children) sizes.observe(item);
    };
    const items = new view.MutationObserver(watchItems);
    items.observe(container, { childList: true });
    watchItems();
    return () => {
      items.disconnect();
      sizes.disconnect();
    };
  }, [view]);
  useEffect(() => {
    const { fonts } = getOwnerDocument(element.current);
    const measureAnew = () => dispatch({ type: "resized" });
    fonts.addEventListener("loadingdone", measureAnew);
    return () => fonts.removeEventListener("loadingdone", measureAnew);
  }, []);
  return (
    <OverflowContext value={{ visibleCount, itemsCount }}>
      <div {...attributes} ref={useRefs(element, observe, ref)} />
    </OverflowContext>
  );
}

function getSize({ clientWidth, clientHeight }: Element): string {
  return `${clientWidth} ${clientHeight}`;
}

OverflowContainer.useContext = (): OverflowContextValue => useSafeContext(OverflowContext);

/** Draws its children only while some items don't fit. */
OverflowContainer.OverflowNode = ({ children }: { readonly children: ReactNode }) => {
  const { visibleCount, itemsCount } = OverflowContainer.useContext();
  return visibleCount < itemsCount && children;
};
