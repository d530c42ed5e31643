import { isValidElement, type ReactNode } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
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
  /** The contents whose failure was reported. */
  private readonly failedIds = new Set<string>();

  constructor({ id, layout, contents }: ContentGroupProps) {
    this.id = id;
    this.layout = layout;
    this.contentPropsList = contents;
  }

  /**
   * Returns the control of a content, which is made at the first call; `undefined` for contents without one. One that can't
   * be made leaves its place empty, and is tried again at the next call: its app may start late.
   */
  getContentControl(
    { id, classId, content, applicationData }: ContentProps,
    index: number,
  ): ContentControl | undefined {
    if (content !== undefined || !classId) return undefined;
    const made = this.controls.get(id);
    if (made) return made;
    try {
      const control = InternalConfigurableUiManager.create(classId, `${this.id}:${id}:${index}`, applicationData);
      if (!(control instanceof ContentControl)) return undefined;
      this.controls.set(id, control);
      control.initialize();
      return control;
    } catch (error) {
      this.controls.delete(id);
      if (!this.failedIds.has(id)) UnexpectedErrors.handle(error);
      this.failedIds.add(id);
      return undefined;
    }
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
