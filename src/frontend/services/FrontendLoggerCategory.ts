/** Log categories of the page's library. */
export const FrontendLoggerCategory = {
  Package: "daxeljs-frontend",
  VarnixConnection: "daxeljs-frontend.VarnixConnection",
  ViewState: "daxeljs-frontend.ViewState",
  Viewport: "daxeljs-frontend.Viewport",
  RealityData: "daxeljs-frontend.RealityData",
  Render: "daxeljs-frontend.Render",
  NativeApp: "daxeljs-frontend.NativeApp",
} as const;
