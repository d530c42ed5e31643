export const THEME_PREFERENCE_NAME = "General/theme";
export const WINDOW_LAYOUT_PREFERENCE_NAME = "General/windowLayout";
export const UNIT_SYSTEM_PREFERENCE_NAME = "General/unitSystem";
export const LANGUAGE_PREFERENCE_NAME = "General/language";
export const AUTO_HIDE_UI_PREFERENCE_NAME = "UserInterface/autoHideUI";
export const AUTO_COLLAPSE_PANELS_PREFERENCE_NAME = "UserInterface/autoCollapseUnpinnedPanels";
export const FORCE_HIGH_PERFORMANCE_GPU_PREFERENCE_NAME = "Performance/forceHighPerformanceGPU";
