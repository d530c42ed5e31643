import { useState } from "react";
import { getHostBridge } from "#common/host/HostBridge.ts";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { SvgHelp } from "#product/home/icons.tsx";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { askForUpdates } from "#product/updates/askForUpdates.tsx";
import { openRollbackDialog } from "#product/updates/RollbackDialog.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { DropdownMenu } from "#ui/kit/overlay/DropdownMenu.tsx";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";
import { openAbout } from "./About.tsx";
import { openNetworkReport } from "./NetworkReport.tsx";
import { openReportIssue } from "./ReportIssue.tsx";

const { callRoot } = LumaroIpcApp;
const translate = (key: string, values?: object) =>
  DaxelLumaroLocalization.translate(`DaxelLumaro:help.${key}`, { ...values });

/** What people look for when something isn't as it should be. */
export function HelpMenu() {
  const { appIsPackaged, versions } = getHostBridge()._rootProcess.initOptions;
  const [earlierVersions, setEarlierVersions] = useState<readonly string[]>([]);
  const menuItems = [
    appIsPackaged && (
      <MenuItem
        key="updates"
        sublabel={translate("version", { version: versions.lumaro })}
        onClick={() => void askForUpdates()}
      >
        {translate("checkForUpdates")}
      </MenuItem>
    ),
    earlierVersions.length > 0 && (
      <MenuItem key="earlier" onClick={() => openRollbackDialog(earlierVersions)}>
        {translate("earlierVersion")}
      </MenuItem>
    ),
    <MenuItem key="issue" onClick={openReportIssue}>
      {translate("reportIssue")}
    </MenuItem>,
    <MenuItem key="network" onClick={openNetworkReport}>
      {translate("networkReport")}
    </MenuItem>,
    <MenuItem key="about" onClick={openAbout}>
      {DaxelLumaroLocalization.translate("DaxelLumaro:about.title")}
    </MenuItem>,
  ];
  return (
    <DropdownMenu
      menuItems={menuItems}
      aria-label={translate("title")}
      onVisibleChange={(isVisible) => {
        if (isVisible) callRoot.getEarlierVersions().then(setEarlierVersions, reportFailure);
      }}
    >
      <IconButton styleType="borderless" label={translate("title")}>
        <SvgHelp />
      </IconButton>
    </DropdownMenu>
  );
}
