import type { ReactNode } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { ToolType } from "#frontend/tools/input/Tool.ts";
import type { Conditional } from "#ui/kit/foundation/Conditional.ts";
import type { IconSpec } from "#ui/kit/icons/IconSpec.ts";
import { ToolUtilities } from "#ui/stage/toolSettings/ToolUtilities.ts";

export interface ItemProps {
  /** A text, a text that may change, or what returns one. */
  readonly label?: Conditional<string> | (() => string);
  /** The key of a text in place of `label`: "namespace:key". */
  readonly labelKey?: string;
  readonly description?: string | (() => string);
  readonly iconSpec?: IconSpec;
  /** Shown instead of `iconSpec`. */
  readonly icon?: ReactNode;
  readonly isHidden?: Conditional<boolean>;
  readonly isDisabled?: Conditional<boolean>;
}

/** Describes a button: its text, its icon and when it is there. */
abstract class ItemDefBase {
  readonly iconSpec: IconSpec;
  readonly icon: ReactNode;
  readonly isHidden: Conditional<boolean> | undefined;
  readonly isDisabled: Conditional<boolean> | undefined;
  private readonly texts: Pick<ItemProps, "label" | "labelKey" | "description">;

  constructor({ iconSpec, icon, isHidden, isDisabled, ...texts }: ItemProps) {
    this.iconSpec = iconSpec;
    this.icon = icon;
    this.isHidden = isHidden;
    this.isDisabled = isDisabled;
    this.texts = texts;
  }

  abstract get id(): string;

  get label(): Conditional<string> {
    const { label, labelKey } = this.texts;
    if (labelKey !== undefined) return VarnixApp.localization.getLocalizedString(labelKey);
    return (typeof label === "function" ? label() : label) ?? "";
  }

  get description(): string {
    const { description = "" } = this.texts;
    return typeof description === "function" ? description() : description;
  }
}

export interface ActionItemProps extends ItemProps {
  readonly execute?: (...args: never[]) => unknown;
  /** Handed to `execute`. */
  readonly parameters?: unknown;
  /** Returns what is handed to `execute` instead. */
  readonly getCommandArgs?: () => readonly unknown[];
}

/** A button that runs something. */
export abstract class ActionButtonItemDef extends ItemDefBase {
  private readonly command: Pick<ActionItemProps, "execute" | "parameters" | "getCommandArgs">;
  private readonly onItemExecuted: ((item: ActionButtonItemDef) => void) | undefined;

  constructor(props: ActionItemProps, onItemExecuted?: (item: ActionButtonItemDef) => void) {
    super(props);
    this.command = props;
    this.onItemExecuted = onItemExecuted;
  }

  /** Runs the command. What fails later is reported, too. */
  readonly execute = (): void => {
    const { execute, parameters, getCommandArgs } = this.command;
    const args = getCommandArgs?.() ?? (parameters === undefined ? [] : [parameters]);
    const result: unknown = execute && Reflect.apply(execute, undefined, args);
    if (result instanceof Promise) result.catch(UnexpectedErrors.handle);
    this.onItemExecuted?.(this);
  };
}

let commandCount = 0;
let customCount = 0;

export class CommandItemDef extends ActionButtonItemDef {
  readonly id: string;

  /** Without an id the command gets one that it has until the page is left. */
  constructor(
    { commandId, ...props }: ActionItemProps & { readonly commandId?: string },
    onItemExecuted?: (item: ActionButtonItemDef) => void,
  ) {
    super(props, onItemExecuted);
    this.id = commandId || `Command-${++commandCount}`;
  }
}

export interface ToolItemProps extends ActionItemProps {
  /** The button looks pressed while this tool is active. */
  readonly toolId: string;
}

export class ToolItemDef extends ActionButtonItemDef {
  readonly id: string;

  constructor({ toolId, ...props }: ToolItemProps, onItemExecuted?: (item: ActionButtonItemDef) => void) {
    super(props, onItemExecuted);
    this.id = toolId;
  }

  /** Returns the button of a tool, with its texts as they are now. */
  static createForTool(toolClass: ToolType, overrides?: Partial<ToolItemProps>): ToolItemDef {
    const { toolId, iconSpec, flyover, description } = toolClass;
    return new ToolItemDef({
      toolId,
      iconSpec,
      label: flyover,
      description,
      icon: ToolUtilities.getIcon(toolClass),
      execute: () => VarnixApp.tools.run(toolId),
      ...overrides,
    });
  }

  /** Returns the button of a tool that is given these arguments. */
  static getItemDefForTool(toolClass: ToolType, iconSpec?: IconSpec, ...args: readonly unknown[]): ToolItemDef {
    return ToolItemDef.createForTool(toolClass, {
      iconSpec: iconSpec ?? toolClass.iconSpec,
      label: () => toolClass.flyover,
      description: () => toolClass.description,
      execute: () => VarnixApp.tools.run(toolClass.toolId, ...args),
    });
  }
}

export interface CustomItemProps extends ItemProps {
  readonly customId?: string;
  /** Shown in a panel that the button opens. */
  readonly popupPanelNode?: ReactNode;
}

export class CustomItemDef extends ItemDefBase {
  readonly id: string;
  readonly popupPanelNode: ReactNode;

  constructor({ customId, popupPanelNode, ...props }: CustomItemProps) {
    super(props);
    this.id = customId || `Custom-${++customCount}`;
    this.popupPanelNode = popupPanelNode;
  }
}

export interface GroupItemProps extends ItemProps {
  readonly groupId: string;
  readonly items: readonly ItemDef[];
  /** For panels of buttons. Menus have one item a row. */
  readonly itemsInColumn?: number;
}

/** A button that opens a menu of others. */
export class GroupItemDef extends ItemDefBase {
  readonly id: string;
  readonly items: readonly ItemDef[];
  readonly itemsInColumn: number | undefined;

  constructor({ groupId, items, itemsInColumn, ...props }: GroupItemProps) {
    super(props);
    this.id = groupId;
    this.items = items;
    this.itemsInColumn = itemsInColumn;
  }
}

export type ItemDef = ActionButtonItemDef | CustomItemDef | GroupItemDef;
