import { createTheme } from "@mui/material/styles";

const noShadow = { boxShadow: "none" };
const controlHeight = "var(--dxu-control)";

const tint = (color: string) => ({ main: color, light: color, dark: color, contrastText: "var(--dxu-on-accent)" });

/**
 * The look of `@mui/material`, for apps that use it directly: the same tokens and sizes as the kit's own controls.
 * Its colours are custom properties, so one theme serves light, dark and high contrast.
 */
export const muiTheme = createTheme({
  cssVariables: { nativeColor: true, disableCssColorScheme: true },
  palette: {
    primary: tint("var(--dxu-accent)"),
    secondary: tint("var(--dxu-pale)"),
    info: tint("var(--dxu-accent)"),
    success: tint("var(--dxu-positive)"),
    warning: tint("var(--dxu-warning)"),
    error: tint("var(--dxu-negative)"),
    text: { primary: "var(--dxu-ink)", secondary: "var(--dxu-pale)", disabled: "var(--dxu-edge)" },
    background: { default: "var(--dxu-sheet)", paper: "var(--dxu-raised)" },
    divider: "var(--dxu-line)",
    action: { hover: "var(--dxu-hover)", selected: "var(--dxu-chosen)", active: "var(--dxu-pale)" },
  },
  shape: { borderRadius: 4 },
  spacing: 4,
  typography: {
    fontFamily: "var(--dxu-font)",
    fontSize: 14,
    button: { textTransform: "none", fontWeight: 400 },
    h1: { fontSize: "var(--dxu-heading)", fontWeight: 600 },
    h2: { fontSize: "var(--dxu-title)", fontWeight: 600 },
  },
  transitions: { duration: { shortest: 80, shorter: 100, short: 120, standard: 150, complex: 150 } },
  components: {
    MuiButtonBase: { defaultProps: { disableRipple: true } },
    MuiButton: {
      defaultProps: { size: "small", disableElevation: true },
      styleOverrides: { root: { minHeight: controlHeight, minWidth: 0, padding: "0 10px" } },
    },
    MuiIconButton: { defaultProps: { size: "small" }, styleOverrides: { root: { borderRadius: "var(--dxu-radius)" } } },
    MuiCheckbox: { defaultProps: { size: "small" } },
    MuiRadio: { defaultProps: { size: "small" } },
    MuiSwitch: { defaultProps: { size: "small" } },
    MuiSlider: { defaultProps: { size: "small" } },
    MuiTextField: { defaultProps: { size: "small" } },
    MuiSelect: { defaultProps: { size: "small" } },
    MuiAutocomplete: { defaultProps: { size: "small" } },
    MuiTable: { defaultProps: { size: "small" } },
    MuiOutlinedInput: {
      styleOverrides: {
        root: { background: "var(--dxu-sheet)", fontSize: "inherit" },
        input: { height: controlHeight, padding: "0 8px" },
        notchedOutline: { borderColor: "var(--dxu-edge)" },
      },
    },
    MuiTabs: { styleOverrides: { root: { minHeight: 34 } } },
    MuiTab: { styleOverrides: { root: { minHeight: 34, minWidth: 0, padding: "0 8px" } } },
    MuiPaper: { defaultProps: { elevation: 0 }, styleOverrides: { root: { backgroundImage: "none" } } },
    MuiMenu: { styleOverrides: { paper: { boxShadow: "var(--dxu-shadow-3)" } } },
    MuiMenuItem: { styleOverrides: { root: { fontSize: "inherit", minHeight: controlHeight } } },
    MuiDialog: { styleOverrides: { paper: { boxShadow: "var(--dxu-shadow-5)" } } },
    MuiAccordion: { defaultProps: { disableGutters: true }, styleOverrides: { root: noShadow } },
  },
});
