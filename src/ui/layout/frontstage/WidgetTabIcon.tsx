import { Badge } from "#ui/kit/icons/Badge.tsx";
import { Icon } from "#ui/kit/icons/Icon.tsx";
import { SpecIcon } from "#ui/kit/icons/SpecIcon.tsx";
import { useTabId } from "#ui/layout/LayoutContext.ts";
import { useSpecificWidgetDef } from "#ui/stage/frontstage/useSpecificWidgetDef.ts";

/** The icon of the widget whose tab is around; nothing when it has none. */
export function WidgetTabIcon() {
  const { iconNode, icon } = useSpecificWidgetDef(useTabId())?.initialConfig ?? {};
  if (iconNode) return <Icon>{iconNode}</Icon>;
  return icon ? <SpecIcon iconSpec={icon} /> : null;
}

export function WidgetTabBadge() {
  const widgetDef = useSpecificWidgetDef(useTabId());
  return <Badge type={widgetDef?.badgeKind ?? widgetDef?.badgeType} />;
}
