import { type ReactNode, useRef } from "react";
import { Anchor } from "#ui/kit/frame/Text.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { useIsSettingFound } from "./SettingsSearch.tsx";
import "./SettingsItem.css";

export interface SettingsItemProps {
  readonly title: ReactNode;
  readonly description?: ReactNode;
  /** The control that changes the setting. */
  readonly settingUi: ReactNode;
  /** Brings the setting back to its default. Given only while it differs from that: then it has a mark, too. */
  readonly onReset?: () => void;
  /** Further texts by which people find it, such as the names of its choices. */
  readonly keywords?: readonly string[];
}

/** One row of a settings page. */
export function SettingsItem({ title, description, settingUi, onReset, keywords = [] }: SettingsItemProps) {
  const { translate } = useTranslation();
  const control = useRef<HTMLDivElement>(null);
  if (!useIsSettingFound([title, description, ...keywords])) return null;
  return (
    <div className="uifw-settings-item">
      <div>
        <h3>
          {title}
          {onReset && <span className="uifw-settings-mark" role="img" aria-label={translate("settings.changed")} />}
        </h3>
        {description && <p>{description}</p>}
        {onReset && (
          <Anchor
            onClick={() => {
              // The button goes away, but the keyboard stays at this setting.
              control.current?.querySelector<HTMLElement>("input, [role=combobox], button")?.focus();
              onReset();
            }}
          >
            {translate("settings.quantity-formatting.reset")}
          </Anchor>
        )}
      </div>
      <div ref={control}>{settingUi}</div>
    </div>
  );
}
