/*
 * Builds a block whose title button shows and hides its content. `Wrapper` holds the state and
 * shares it through a context, which `Trigger`, `Caption` and `Content` read, so these have to
 * stand inside it. A click on the title runs `toggle`, and the new state then decides whether
 * `Content` is drawn. In the other direction, `Caption` registers its id with `Wrapper`, so that
 * `Trigger` can name it as the description of the button.
 */
import {
  type ComponentPropsWithRef,
  createContext,
  type ReactNode,
  useId,
  useLayoutEffect,
  useMemo,
  useState,
} from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useControlledState } from "#ui/kit/foundation/useControlledState.ts";
import { useSafeContext } from "#ui/kit/foundation/useSafeContext.ts";
import { SvgChevronRight, SvgStatusError, SvgStatusSuccess, SvgStatusWarning } from "#ui/kit/icons/icons.tsx";
import "./ExpandableBlock.css";

type BlockStatus = "positive" | "warning" | "negative";

interface BlockOptions {
  readonly status?: BlockStatus;
  readonly size?: "default" | "small";
  readonly styleType?: "default" | "borderless";
  readonly disabled?: boolean;
}

interface ExpandableBlockState extends BlockOptions {
  readonly isExpanded: boolean;
  readonly toggle: () => void;
  /**
   * Links the button to the content: `Content` takes it as its id, and `Trigger` refers to it.
   */
  readonly contentId: string;
  /**
   * Undefined as long as no `Caption` is mounted, and the button then has no description.
   */
  readonly descriptionId: string | undefined;
  readonly setDescriptionId: (id: string | undefined) => void;
}
const ExpandableBlockContext = createContext<ExpandableBlockState | undefined>(undefined);
ExpandableBlockContext.displayName = "ExpandableBlock.Wrapper";

const useBlock = (): ExpandableBlockState => useSafeContext(ExpandableBlockContext);

/**
 * The `onToggle` of a `div` takes an event, so it is left out to make room for the one below,
 * which takes a boolean.
 */
export interface ExpandableBlockWrapperProps extends BlockOptions, Omit<ComponentPropsWithRef<"div">, "onToggle"> {
  /** Whether the content is shown. Its owner then changes it in `onToggle`. */
  readonly isExpanded?: boolean;
  /**
   * Receives the state that is asked for, not the present one: a click on an open block passes
   * false.
   */
  readonly onToggle?: (isExpanded: boolean) => void;
}

/** A title that shows and hides what belongs to it. */
function Wrapper({
  isExpanded: controlled,
  onToggle,
  status,
  size = "default",
  styleType = "default",
  disabled = false,
  className,
  ...attributes
}: ExpandableBlockWrapperProps) {
  const [isExpanded, setExpanded] = useControlledState(false, controlled, onToggle);
  const [descriptionId, setDescriptionId] = useState<string>();
  const contentId = useId();
  // `toggle` negates the `isExpanded` it was created with, so that value has to be among the
  // dependencies. With an outdated one, a second click would ask for the same state again.
  const state = useMemo(
    () => ({
      status,
      size,
      styleType,
      disabled,
      isExpanded,
      toggle: () => setExpanded(!isExpanded),
      contentId,
      descriptionId,
      setDescriptionId,
    }),
    [status, size, styleType, disabled, isExpanded, setExpanded, contentId, descriptionId],
  );
  return (
    <ExpandableBlockContext value={state}>
      <div
        {...attributes}
        className={joinClasses("dxu-expandable-block", className)}
        data-dxu-expanded={isExpanded}
        data-dxu-size={size}
        data-dxu-variant={styleType === "default" ? undefined : styleType}
      />
    </ExpandableBlockContext>
  );
}

const statusIcons = { positive: SvgStatusSuccess, warning: SvgStatusWarning, negative: SvgStatusError };

export interface ExpandableBlockTriggerProps extends Omit<ComponentPropsWithRef<"div">, "title"> {
  readonly label?: ReactNode;
  /**
   * Drawn together with `label`, and like it ignored when there are `children`. Those can contain
   * a `Caption` of their own.
   */
  readonly caption?: ReactNode;
  readonly expandIcon?: ReactNode;
  /**
   * Takes the place of the status icon. Null or undefined brings that icon back, while false
   * leaves the place empty.
   */
  readonly endIcon?: ReactNode;
}

/** The title. Buttons in `endIcon` work beside it. */
function Trigger({
  label,
  caption,
  expandIcon,
  endIcon,
  tabIndex,
  className,
  children,
  ...attributes
}: ExpandableBlockTriggerProps) {
  const { status, disabled, isExpanded, toggle, contentId, descriptionId } = useBlock();
  const StatusIcon = status && statusIcons[status];
  // The attributes go to the outer element, but `tabIndex` goes to the button, which is what takes
  // the focus. `aria-controls` is there only while expanded, because the content has no element
  // otherwise. `endIcon` stands outside the button, as buttons can't be nested, and a click on it
  // doesn't toggle the block.
  return (
    <div {...attributes} className={joinClasses("dxu-expandable-header", className)}>
      <button
        type="button"
        tabIndex={tabIndex}
        className="dxu-expandable-block-title"
        disabled={disabled}
        aria-expanded={isExpanded}
        aria-controls={isExpanded ? contentId : undefined}
        aria-describedby={descriptionId}
        onClick={toggle}
      >
        {expandIcon ?? <SvgChevronRight className="dxu-expandable-block-icon" />}
        {children ?? (
          <span className="dxu-expandable-block-label">
            {label}
            {caption && <Caption>{caption}</Caption>}
          </span>
        )}
      </button>
      {endIcon ?? (StatusIcon && <StatusIcon className="dxu-status-icon" data-dxu-status={status} />)}
    </div>
  );
}

function Caption({ className, ...attributes }: ComponentPropsWithRef<"span">) {
  const { setDescriptionId } = useBlock();
  const id = useId();
  // A layout effect sets the id before the browser paints. The cleanup removes it, so that the
  // button doesn't refer to a caption that is gone.
  useLayoutEffect(() => {
    setDescriptionId(id);
    return () => setDescriptionId(undefined);
  }, [id, setDescriptionId]);
  // The generated id follows the attributes and replaces one from the caller, since the button
  // refers to the generated one.
  return <span {...attributes} id={id} className={joinClasses("dxu-expandable-block-caption", className)} />;
}

/**
 * Collapsed content is removed and not just hidden, so components inside lose their state and
 * start anew at the next opening.
 */
function Content({ className, ...attributes }: ComponentPropsWithRef<"div">) {
  const { isExpanded, contentId } = useBlock();
  return (
    isExpanded && <div {...attributes} id={contentId} className={joinClasses("dxu-expandable-content", className)} />
  );
}

export const ExpandableBlock = { Wrapper, Trigger, Caption, Content };
