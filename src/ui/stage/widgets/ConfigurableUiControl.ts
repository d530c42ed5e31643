import type { ReactNode } from "react";
import type { WidgetState } from "#ui/stage/WidgetState.ts";
import type { WidgetDef } from "./WidgetDef.ts";

export const ConfigurableUiControlType = {
  Content: "content",
  NavigationAid: "navigationAid",
  StatusBarWidget: "statusBarWidget",
  ToolUiProvider: "toolUiProvider",
  Widget: "widget",
} as const;
export type ConfigurableUiControlType = (typeof ConfigurableUiControlType)[keyof typeof ConfigurableUiControlType];

/** How the framework makes a control. */
export interface ConfigurableCreateInfo {
  /** What its class is registered under. */
  readonly classId: string;
  readonly uniqueId: string;
  readonly id: string;
}

/** What the framework makes by the id of its class, with options of the app's own. */
export abstract class ConfigurableBase {
  readonly uniqueId: string;
  readonly classId: string;
  /** The `name` of the options, or else the unique id. */
  readonly name: string | undefined;
  /** The options as they were given. */
  readonly applicationData: unknown;

  constructor({ classId, uniqueId }: ConfigurableCreateInfo, options: unknown) {
    this.classId = classId;
    this.uniqueId = uniqueId;
    this.applicationData = options;
    this.name = getName(options, uniqueId);
  }
}

function getName(options: unknown, uniqueId: string): string | undefined {
  if (typeof options !== "object" || options === null || !("name" in options)) return uniqueId;
  return typeof options.name === "string" ? options.name : undefined;
}

/** A piece of a screen that follows the screen's life. */
export abstract class ConfigurableUiControl extends ConfigurableBase {
  readonly controlId: string;

  constructor(info: ConfigurableCreateInfo, options: unknown) {
    super(info, options);
    this.controlId = info.id;
  }

  abstract getType(): ConfigurableUiControlType;

  /** The screen waits for this before it counts as ready. */
  get isReady(): Promise<void> {
    return Promise.resolve();
  }

  /** Called by the framework once the control is made. */
  initialize(): void {
    this.onInitialize();
  }

  onInitialize(): void {}
  onFrontstageReady(): void {}
  onFrontstageDeactivated(): void {}
}

/** Supplies the content of a widget. */
export class WidgetControl extends ConfigurableUiControl {
  reactNode: ReactNode;
  /** The widget that it belongs to. The framework sets it. */
  widgetDef: WidgetDef | undefined;

  getType(): ConfigurableUiControlType {
    return ConfigurableUiControlType.Widget;
  }

  setWidgetState(state: WidgetState): void {
    this.widgetDef?.setWidgetState(state);
  }

  onWidgetStateChanged(): void {}
  /** Called before the content leaves the page. */
  saveTransientState(): void {}

  /** Called when the content is back. Returns whether anything was restored. */
  restoreTransientState(): boolean {
    return false;
  }
}

/** Shows where a view looks, and turns it. */
export class NavigationAidControl extends ConfigurableUiControl {
  reactNode: ReactNode;

  getType(): ConfigurableUiControlType {
    return ConfigurableUiControlType.NavigationAid;
  }

  /** Returns a CSS length; a small square unless given. */
  getSize(): string | undefined {
    return undefined;
  }
}
