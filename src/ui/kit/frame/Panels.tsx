/*
 * Shows one panel out of several and moves the keyboard focus along with each change. A trigger
 * notes in a shared map where it stands, asks for the focus and makes its target active; the
 * target then mounts, takes the focus and clears the request. The way back reads the same map:
 * `goBack` activates the panel that held the trigger, and the focus returns to that trigger. The
 * header finds `goBack` on an instance, which the owner can supply in order to go back from
 * outside.
 */
import {
  type ComponentPropsWithRef,
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { cloneElementWithRef } from "#ui/kit/foundation/cloneElementWithRef.ts";
import { type Instance, useInstance, useSynchronizeInstance } from "#ui/kit/foundation/Instance.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useSafeContext } from "#ui/kit/foundation/useSafeContext.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { SvgChevronLeft } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import "./Panels.css";

/**
 * Kept under the id of the panel that was opened, so a panel remembers only the trigger used last.
 */
interface PanelTrigger {
  readonly triggerId: string;
  /** The panel that holds the trigger. */
  readonly panelId: string;
}

interface PanelsState {
  readonly activePanelId: string | undefined;
  readonly changeActivePanel: (panelId: string) => void;
  /** What opened each panel. */
  readonly triggers: Map<string, PanelTrigger>;
  readonly setShouldFocus: (focus: PanelFocus | undefined) => void;
  readonly shouldFocus: PanelFocus | undefined;
}

/**
 * A wish for the focus that outlives the click, because the panel it is meant for isn't in the
 * document yet when the click happens.
 */
interface PanelFocus {
  readonly fromPanelId: string;
  readonly toPanelId: string;
  readonly direction: "forward" | "backward";
}

const PanelsContext = createContext<PanelsState | undefined>(undefined);
PanelsContext.displayName = "Panels.Wrapper";
const PanelContext = createContext<string | undefined>(undefined);
const PanelsInstanceContext = createContext<Instance | undefined>(undefined);

const usePanels = (): PanelsState => useSafeContext(PanelsContext);

export interface PanelsWrapperProps extends ComponentPropsWithRef<"div"> {
  readonly initialActiveId?: string;
  readonly onActiveIdChange?: (panelId: string) => void;
  /** Takes the operation `goBack`. */
  readonly instance?: Instance;
}

/** Panels of which one is shown. Triggers lead deeper, and one finds back. */
function Wrapper({
  initialActiveId,
  onActiveIdChange,
  instance,
  className,
  children,
  ...attributes
}: PanelsWrapperProps) {
  const [activePanelId, setActivePanelId] = useState(initialActiveId);
  // One map for the life of the wrapper, changed in place. A change to it draws nothing anew; its
  // readers see it because the active panel changes at the same time.
  const [triggers] = useState(() => new Map<string, PanelTrigger>());
  const [shouldFocus, setShouldFocus] = useState<PanelFocus>();
  const latestOnChange = useRef(onActiveIdChange);
  // Renewed with each render, so that `changeActivePanel` calls the latest callback although the
  // memo below doesn't depend on it.
  latestOnChange.current = onActiveIdChange;
  const state = useMemo(
    () => ({
      activePanelId,
      changeActivePanel: (panelId: string) => {
        setActivePanelId(panelId);
        latestOnChange.current?.(panelId);
      },
      triggers,
      shouldFocus,
      setShouldFocus,
    }),
    [activePanelId, triggers, shouldFocus],
  );
  return (
    <PanelsContext value={state}>
      <PanelsInstanceProvider instance={instance}>
        <div {...attributes} className={joinClasses("dxu-panels-wrapper", className)}>
          {children}
        </div>
      </PanelsInstanceProvider>
    </PanelsContext>
  );
}

export function PanelsInstanceProvider({
  instance,
  children,
}: {
  readonly instance?: Instance;
  readonly children?: ReactNode;
}) {
  // Called even when an instance is given, since hooks must run in the same order in each render.
  const own = useInstance();
  const used = instance ?? own;
  const { activePanelId, changeActivePanel, triggers, setShouldFocus } = usePanels();
  const operations = useMemo(
    () => ({
      goBack: () => {
        // The entry stays in the map after going back: the panel that comes into view still needs
        // its `triggerId` to place the focus.
        const trigger = activePanelId === undefined ? undefined : triggers.get(activePanelId);
        // The first panel was opened by no trigger, so there is no way back from it and nothing
        // happens.
        if (activePanelId === undefined || !trigger) return;
        setShouldFocus({ fromPanelId: activePanelId, toPanelId: trigger.panelId, direction: "backward" });
        changeActivePanel(trigger.panelId);
      },
    }),
    [activePanelId, changeActivePanel, triggers, setShouldFocus],
  );
  useSynchronizeInstance(used, operations);
  return <PanelsInstanceContext value={used}>{children}</PanelsInstanceContext>;
}

export interface PanelProps extends ComponentPropsWithRef<"div"> {
  readonly id: string;
}

function Panel({ id, className, children, ...attributes }: PanelProps) {
  const { activePanelId, shouldFocus, setShouldFocus, triggers } = usePanels();
  const element = useRef<HTMLElement>(null);
  const isActive = activePanelId === id;
  useEffect(() => {
    // Each panel runs this effect, but only the one that is active and named in the request may
    // serve it.
    if (!isActive || shouldFocus?.toPanelId !== id) return;
    const triggerId = triggers.get(shouldFocus.fromPanelId)?.triggerId;
    // From "main" to "colors" the focus goes to the section of "colors". On the way back
    // `fromPanelId` is "colors", whose entry names the trigger in "main", and that element gets
    // the focus.
    const isBack = shouldFocus.direction === "backward" && triggerId !== undefined;
    const target = isBack ? element.current?.ownerDocument.getElementById(triggerId) : element.current;
    target?.focus();
    // A request is served once. Left in place, it would draw the focus again if this panel were
    // mounted anew.
    setShouldFocus(undefined);
  }, [isActive, id, shouldFocus, setShouldFocus, triggers]);
  // An inactive panel leaves the document with its content, so state held inside it is lost.
  // `tabIndex` -1 lets the section take the focus from code without becoming a stop for the Tab
  // key, and its name comes from the span that `Header` draws with the same id.
  return (
    isActive && (
      <PanelContext value={id}>
        <section
          {...attributes}
          ref={element}
          id={id}
          tabIndex={-1}
          aria-labelledby={`${id}-header`}
          className={joinClasses("dxu-panel", className)}
        >
          {children}
        </section>
      </PanelContext>
    )
  );
}

export interface PanelTriggerProps {
  /** The id of the panel that it opens. */
  readonly for: string;
  /** A button. */
  readonly children: ReactNode;
}

function Trigger({ for: target, children }: PanelTriggerProps) {
  const { changeActivePanel, triggers, setShouldFocus } = usePanels();
  const panelId = useContext(PanelContext);
  return cloneElementWithRef(children, ({ props }) => {
    // The same after the panel was away, so that the focus finds back.
    const triggerId = (props.id as string | undefined) ?? `${panelId}-trigger-${target}`;
    return {
      id: triggerId,
      onClick: (event: unknown) => {
        // Replacing the child's `onClick` would lose it, so it is called from here, before the
        // panels change.
        (props.onClick as ((event: unknown) => void) | undefined)?.(event);
        // Outside a panel there is no place to come back to, so only the child's own handler runs.
        if (panelId === undefined) return;
        // The entry has to be there before the target renders, because its header looks it up to
        // decide on the back button.
        triggers.set(target, { triggerId, panelId });
        setShouldFocus({ fromPanelId: panelId, toPanelId: target, direction: "forward" });
        changeActivePanel(target);
      },
    };
  });
}

/** The name of a panel, with the way back where there is one. */
function Header({ className, children, ...attributes }: ComponentPropsWithRef<"div">) {
  const { triggers } = usePanels();
  const { translate } = useTranslation();
  const panelId = useContext(PanelContext);
  // Read from the instance, so the button and an owner who holds the instance use the same
  // operation.
  const goBack = useContext(PanelsInstanceContext)?.goBack as (() => void) | undefined;
  return (
    <div {...attributes} className={joinClasses("dxu-panel-header", className)}>
      {panelId !== undefined && triggers.has(panelId) && (
        <IconButton styleType="borderless" size="small" label={translate("general.previous")} onClick={goBack}>
          <SvgChevronLeft />
        </IconButton>
      )}
      <span id={panelId && `${panelId}-header`}>{children}</span>
    </div>
  );
}

export const Panels = { Wrapper, Panel, Trigger, Header, useInstance };
