import { NetworkField } from "#product/host/NetworkField.tsx";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { type SidebarItem, useSidebarState } from "#product/state/useSidebarState.ts";
import { SettingsModalFrontstage } from "#ui/framework/settings/SettingsModalFrontstage.tsx";
import { SvgWindowSettings } from "#ui/kit/icons/icons.tsx";
import { SmallBridge } from "./Bridge.tsx";
import { text } from "./texts.ts";
import "./HomeSidebar.css";

/** Leads from one home screen to another, and to those of apps. */
export function HomeSidebar() {
  return (
    <nav className="home-sidebar" aria-label={text("home")}>
      <SidebarButtons type="default" />
      <span className="gap" />
      <SmallBridge />
      <SidebarButton
        id="lumaro:settings"
        label={text("settings")}
        iconNode={<SvgWindowSettings />}
        onClick={() => SettingsModalFrontstage.showSettingsStage()}
      />
      <NetworkField />
    </nav>
  );
}

/** The buttons of a type, in the order in which they were added. */
function SidebarButtons({ type }: { readonly type: string }) {
  const { sidebarItems } = useSidebarState();
  return sidebarItems
    .filter((item) => (item.type ?? "default") === type && item.label)
    .map((item) => <SidebarButton key={item.id} {...item} />);
}

function SidebarButton({ label, iconNode, onClick, isActive, isDisabled, disableReason }: SidebarItem) {
  return (
    <button
      type="button"
      aria-current={isActive ? "page" : undefined}
      aria-disabled={isDisabled || undefined}
      title={isDisabled ? disableReason : undefined}
      onClick={async () => {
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
