/*
 * Splits the sidebar's items into the product's own and those of apps, and draws both with the
 * same button. Settings and folding are added below as buttons of the same kind, though they
 * aren't in the sidebar state. Whether the sidebar is folded comes from the layout state, which
 * the last button toggles.
 */
import { NetworkField } from "#product/host/NetworkField.tsx";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { useLayoutState } from "#product/state/useLayoutState.ts";
import { productGroup, type SidebarItem, useSidebarState } from "#product/state/useSidebarState.ts";
import { SettingsModalFrontstage } from "#ui/framework/settings/SettingsModalFrontstage.tsx";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { SvgDockLeft, SvgWindowSettings } from "#ui/kit/icons/icons.tsx";
import { SmallBridge } from "./Bridge.tsx";
import { text } from "./texts.ts";
import "./HomeSidebar.css";

/** Leads from one home screen to another, and to those of apps. Folded, it shows only their icons. */
export function HomeSidebar() {
  const { sidebarItems } = useSidebarState();
  const { isSidebarOpen, toggleSidebar } = useLayoutState();
  // An item without a type counts as "default". One without a label is left out, as its button
  // would have no name.
  const items = sidebarItems.filter(({ type = "default", label }) => type === "default" && label);
  // Items without a group land here too. With no apps, the heading is dropped.
  const apps = items.filter(({ group }) => group !== productGroup);
  return (
    <nav className={joinClasses("home-sidebar", !isSidebarOpen && "folded")} aria-label={text("home")}>
      <SidebarButtons items={items.filter(({ group }) => group === productGroup)} />
      {apps.length > 0 && <h2>{text("apps")}</h2>}
      <SidebarButtons items={apps} />
      <span className="gap" />
      <SmallBridge />
      <SidebarButton
        id="lumaro:settings"
        label={text("settings")}
        iconNode={<SvgWindowSettings />}
        onClick={() => SettingsModalFrontstage.showSettingsStage()}
      />
      <SidebarButton
        id="lumaro:fold"
        label={text(isSidebarOpen ? "fold" : "unfold")}
        iconNode={<SvgDockLeft />}
        onClick={toggleSidebar}
      />
      <NetworkField />
    </nav>
  );
}

/** In the order in which they were added. */
function SidebarButtons({ items }: { readonly items: readonly SidebarItem[] }) {
  return items.map((item) => <SidebarButton key={item.id} {...item} />);
}

/**
 * A disabled item is marked with `aria-disabled` and not `disabled`, so it can still take focus,
 * and its tooltip gives the reason in place of the label.
 */
function SidebarButton({ label, iconNode, onClick, isActive, isDisabled, disableReason }: SidebarItem) {
  return (
    <button
      type="button"
      aria-current={isActive ? "page" : undefined}
      aria-disabled={isDisabled || undefined}
      title={isDisabled ? disableReason : label}
      onClick={async () => {
        // As the button still gets clicks when disabled, the handler has to check. Awaiting brings
        // a rejected promise into the same `catch` as an error thrown at once.
        try {
          if (!isDisabled) await onClick();
        } catch (error) {
          reportFailure(error);
        }
      }}
    >
      {iconNode}
      <span className="name">{label}</span>
    </button>
  );
}
