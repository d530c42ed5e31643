import type { ReactNode } from "react";
import { create } from "zustand";

/** A button in the sidebar of the home screens. */
export interface SidebarItem {
  /** Unique. That of an app's button begins with the app's id and a colon. */
  readonly id: string;
  /** A button without one isn't shown. */
  readonly label?: string;
  readonly iconNode?: ReactNode;
  readonly onClick: () => unknown;
  /** "default" unless given. */
  readonly type?: string;
  /** Whether its screen is shown. */
  readonly isActive?: boolean;
  readonly isDisabled?: boolean;
  readonly disableReason?: string;
}

/** The group of the product's own screens. Others have the id of their app. */
export const productGroup = "lumaro";

export interface SidebarState {
  readonly sidebarItems: readonly (SidebarItem & { readonly group: string })[];
  /** Takes the place of a button with the same id. */
  readonly addSidebarButton: (item: SidebarItem, group: string) => void;
  /** When a button becomes active, the one before it no longer is. */
  readonly updateSidebarButton: (change: Pick<SidebarItem, "id" | "isActive">, group: string) => void;
  /** Does what a click on the button does. */
  readonly activateSidebarButton: (id: string) => Promise<void>;
}

export const useSidebarState = create<SidebarState>((set, get) => ({
  sidebarItems: [],
  addSidebarButton: (item, group) =>
    set(({ sidebarItems }) => {
      const added = { ...item, group };
      const isKnown = sidebarItems.some(({ id }) => id === item.id);
      return {
        sidebarItems: isKnown
          ? sidebarItems.map((known) => (known.id === item.id ? added : known))
          : [...sidebarItems, added],
      };
    }),
  updateSidebarButton: ({ id, isActive }, group) =>
    set(({ sidebarItems }) => ({
      sidebarItems: sidebarItems.map((item) => {
        if (item.id === id && item.group === group) return { ...item, isActive };
        return isActive && item.isActive ? { ...item, isActive: false } : item;
      }),
    })),
  activateSidebarButton: async (id) => {
    const item = get().sidebarItems.find((known) => known.id === id);
    if (item && !item.isDisabled) await item.onClick();
  },
}));
