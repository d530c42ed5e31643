/** The categories of the product's own log records. A level set for `Base` holds for all the others. */
export const LogCategory = {
  Base: "DaxelLumaro",
  Backend: "DaxelLumaro.Backend",
  BackendMcp: "DaxelLumaro.Backend.MCP",
  Frontend: "DaxelLumaro.Frontend",
  FrontendMcp: "DaxelLumaro.Frontend.MCP",
  Root: "DaxelLumaro.Root",
  RootConnectivity: "DaxelLumaro.Root.Connectivity",
  RootCache: "DaxelLumaro.Root.Cache",
  Common: "DaxelLumaro.Common",
  NodeCommon: "DaxelLumaro.NodeCommon",
  Sentry: "DaxelLumaro.Sentry",
} as const;
export type LogCategory = (typeof LogCategory)[keyof typeof LogCategory];
