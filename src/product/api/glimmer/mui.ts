// What apps in the page import from "@glimmer/mui": the look of the host for the controls of "@mui/material".

export { muiTheme } from "#ui/kit/theme/muiTheme.ts";
