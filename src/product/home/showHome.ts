import { getCloudClients } from "#product/account/cloudClients.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { DaxelService } from "#product/models/DaxelService.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";

export const daxelSelectionFrontstageId = "lumaro:projects";
export const siteMapFrontstageId = "lumaro:siteMap";
export const newModelFrontstageId = "lumaro:newModel";
export const samplesFrontstageId = "lumaro:samples";

/** Whether people choose projects here. Without cloud services there are none. */
export const hasProjectsScreen = (): boolean => getCloudClients() !== undefined && !DaxelService.isSelectionDisabled;

/** Leads to the projects, or to another screen at home. */
export function showHome(id: string = hasProjectsScreen() ? daxelSelectionFrontstageId : samplesFrontstageId): void {
  UiFramework.frontstages.setActiveFrontstage(id).catch(reportFailure);
}
