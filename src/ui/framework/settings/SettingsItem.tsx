import type { ReactNode } from "react";
import "./SettingsItem.css";

export interface SettingsItemProps {
  readonly title: ReactNode;
  readonly description?: ReactNode;
  /** The control that changes the setting. */
  readonly settingUi: ReactNode;
}

/** One row of a settings page. */
export function SettingsItem({ title, description, settingUi }: SettingsItemProps) {
  return (
    <div className="uifw-settings-item">
      <div>
        <h3>{title}</h3>
        {description && <p>{description}</p>}
      </div>
      <div>{settingUi}</div>
    </div>
  );
}
