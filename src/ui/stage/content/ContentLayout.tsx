import { type CSSProperties, createContext, type ReactNode, useContext } from "react";
import { FailureGuard } from "#ui/kit/frame/FailureGuard.tsx";
import { useConditionalValue } from "#ui/stage/sync/useConditionalValue.ts";
import { WidgetFallback } from "#ui/stage/widgets/WidgetFallback.tsx";
import type { ContentGroup } from "./ContentGroup.ts";
import type { ContentLayoutDef, ContentPart } from "./ContentLayoutDef.ts";
import { ContentOverlay } from "./ContentOverlay.tsx";
import { InternalContentViewManager, useActiveContent } from "./InternalContentViewManager.ts";
import { SplitPane } from "./SplitPane.tsx";
import { useActiveContents } from "./useActiveContents.ts";
import { useContentOverlayStore } from "./useContentOverlayStore.ts";

/** The group that is laid out around a component. */
export const ContentLayoutContext = createContext<ContentGroup | undefined>(undefined);

/** What the active screen shows between its panels. */
export function WidgetPanelsFrontstageContent() {
  const { contentLayoutDef, contentGroup } = useActiveContents();
  if (!contentLayoutDef || !contentGroup) return null;
  return <ContentLayout contentLayout={contentLayoutDef} contentGroup={contentGroup} />;
}

export interface ContentLayoutProps {
  readonly contentLayout: ContentLayoutDef;
  readonly contentGroup: ContentGroup;
}

/** Draws the contents of a group side by side, as their layout says. */
export function ContentLayout({ contentLayout, contentGroup }: ContentLayoutProps) {
  return (
    <ContentLayoutContext value={contentGroup}>
      <Part key={`${contentGroup.id}:${contentLayout.id}`} part={contentLayout.root} contentGroup={contentGroup} />
    </ContentLayoutContext>
  );
}

function Part({ part, contentGroup }: { readonly part: ContentPart; readonly contentGroup: ContentGroup }) {
  if (typeof part === "number") {
    const entry = contentGroup.contentPropsList[part];
    const content = entry?.content ?? (entry && contentGroup.getContentControl(entry, part)?.reactNode);
    return content ? <SingleContentContainer content={content} contentIndex={part} /> : null;
  }
  const { first, second, ...split } = part;
  return (
    <SplitPane
      {...split}
      first={<Part part={first} contentGroup={contentGroup} />}
      second={<Part part={second} contentGroup={contentGroup} />}
    />
  );
}

export interface SingleContentContainerProps {
  readonly content: ReactNode;
  /** Its place in the group. */
  readonly contentIndex: number;
  readonly className?: string;
  readonly style?: CSSProperties;
}

/** One content over all the room there is. */
export function SingleContentContainer({ content, contentIndex, className, style }: SingleContentContainerProps) {
  return (
    <div className={className} style={{ height: "100%", width: "100%", ...style }}>
      <ContentWrapper content={content} contentIndex={contentIndex} style={{ height: "100%", position: "relative" }} />
    </div>
  );
}

export interface ContentWrapperProps {
  readonly content: ReactNode;
  /** Absent for contents that belong to no group. */
  readonly contentIndex?: number;
  readonly style?: CSSProperties;
}

/** One content, which is the active one while people work in it. One that fails harms only itself. */
export function ContentWrapper({ content, contentIndex, style }: ContentWrapperProps) {
  const isActive = useActiveContent() === content;
  const isOneOfSeveral = useContentOverlayStore() > 1;
  const hasStrip = useRenderActiveStrip(contentIndex) ?? isOneOfSeveral;
  return (
    <ContentOverlay
      active={isActive && hasStrip}
      style={style}
      onActivate={() => InternalContentViewManager.setActive(content)}
    >
      <FailureGuard fallback={<WidgetFallback />} resetKey={content}>
        {content}
      </FailureGuard>
    </ContentOverlay>
  );
}

/** Whether a content of the group around wants its strip; `undefined` when it doesn't say. */
export function useRenderActiveStrip(contentIndex?: number): boolean | undefined {
  const group = useContext(ContentLayoutContext);
  const setting = contentIndex === undefined ? undefined : group?.contentPropsList[contentIndex]?.renderActiveStrip;
  const isConditional = typeof setting === "object";
  return useConditionalValue(
    () => (isConditional ? setting.getValue() : setting),
    isConditional ? setting.eventIds : noEvents,
  );
}

const noEvents: readonly string[] = [];
