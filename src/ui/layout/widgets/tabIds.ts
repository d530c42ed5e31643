/** The ids of the elements that are a tab and its panel for those who can't see them. */
export const getTabElementId = (tabId: string): string => `nz-tab-${tabId}`;
export const getTabPanelId = (tabId: string): string => `nz-content-${tabId}`;
