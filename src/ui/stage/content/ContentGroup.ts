import { isValidElement, type ReactNode } from "react";
import { InternalConfigurableUiManager } from "#ui/stage/widgets/InternalConfigurableUiManager.ts";
import { ContentControl } from "./ContentControl.ts";
import type { ContentLayoutProps } from "./ContentLayoutDef.ts";

/** One content: an element, or the class of a control that supplies it. */
export interface ContentProps {
  /** Unique in the group. */
  readonly id: string;
  /** What the control is registered under; empty when there is `content`. */
  readonly classId: string;
  readonly content?: ReactNode;
  /** Given to the control as its options. */
  readonly applicationData?: unknown;
  /** Whether a strip marks the content while it is the active one. */
  readonly renderActiveStrip?: boolean | { readonly getValue: () => boolean; readonly eventIds: readonly string[] };
}

export interface ContentGroupProps {
  readonly id: string;
  /** Refers to the contents by their index. */
  readonly layout: ContentLayoutProps;
  readonly contents: readonly ContentProps[];
}

/** What a screen shows between its panels. */
export class ContentGroup {
  readonly id: string;
  readonly layout: ContentLayoutProps;
  readonly contentPropsList: readonly ContentProps[];
  private readonly controls = new Map<string, ContentControl>();

  constructor({ id, layout, contents }: ContentGroupProps) {
    this.id = id;
    this.layout = layout;
    this.contentPropsList = contents;
  }

  /** Returns the control of a content, which is made at the first call; `undefined` for contents without one. */
  getContentControl(
    { id, classId, content, applicationData }: ContentProps,
    index: number,
  ): ContentControl | undefined {
    if (content !== undefined || !classId) return undefined;
    const made = this.controls.get(id);
    if (made) return made;
    const control = InternalConfigurableUiManager.create(classId, `${this.id}:${id}:${index}`, applicationData);
    if (!(control instanceof ContentControl)) return undefined;
    this.controls.set(id, control);
    control.initialize();
    return control;
  }

  /** The controls that have been made. */
  get contentControls(): readonly ContentControl[] {
    return [...this.controls.values()];
  }

  getControlFromElement(node: ReactNode): ContentControl | undefined {
    return this.contentControls.find(({ reactNode }) => isValidElement(node) && reactNode === node);
  }

  onFrontstageReady(): void {}
  onFrontstageDeactivated(): void {}
}
