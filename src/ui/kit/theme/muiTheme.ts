/*
 * Builds one theme object when the module is loaded; `ThemeProvider.tsx` spreads it and adds the
 * place for popups. The browser resolves the `var(...)` strings at each element, so a change of
 * theme needs no new object. That relies on `nativeColor`, which leaves calculations with colours
 * to CSS, as script can't parse a custom property as a colour. Distances are multiples of
 * `spacing`: `theme.spacing(2)` is 8px.
 */
import { createTheme } from "@mui/material/styles";

const noShadow = { boxShadow: "none" };
/**
 * Serves a select as both height and line height, which centres its single line of text. For
 * buttons and menu items it is a least height, so content that needs more room can still make them
 * grow.
 */
const controlHeight = "var(--dxu-control)";
/**
 * Set for `button` in the typography and again on the root of `MuiButton`, because the library
 * gives small buttons a font size of their own.
 */
const textSize = "var(--dxu-text-l)";
/**
 * Outlined and text buttons would otherwise take the `primary` colour of the palette.
 */
const ink = "var(--dxu-ink)";
/**
 * Fills the track of a checked switch. The measures there depend on each other: the thumb is 12
 * wide and starts at the padding of 3, so moved by 14 it ends at 3 + 14 + 12 = 29, again 3 from
 * the edge of the 32 wide root. The height is 3 + 12 + 3 = 18, and the track's radius of 9 is half
 * of it.
 */
const accent = "var(--dxu-accent)";

/**
 * `light`, `dark` and `contrastText` are given because the library otherwise calculates them from
 * `main`. As `dark` equals `main`, a filled button keeps its colour under the pointer.
 */
const tint = (color: string) => ({ main: color, light: color, dark: color, contrastText: "var(--dxu-on-accent)" });

/**
 * The look of `@mui/material`, for apps that use it directly: the same tokens and sizes as the kit's own controls.
 * Its colours are custom properties, so one theme serves light, dark and high contrast.
 */
export const muiTheme = createTheme({
  // Each theme root has its own values: high contrast changes what the tokens in them mean.
  cssVariables: { nativeColor: true, disableCssColorScheme: true, rootSelector: "[data-dxu-theme]" },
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
    body1: { fontSize: textSize },
    body2: { fontSize: "var(--dxu-text-m)" },
    button: { fontSize: textSize, textTransform: "none", fontWeight: 400 },
    h1: { fontSize: "var(--dxu-heading)", fontWeight: 600 },
    h2: { fontSize: "var(--dxu-title)", fontWeight: 600 },
  },
  transitions: { duration: { shortest: 80, shorter: 100, short: 120, standard: 150, complex: 150 } },
  components: {
    MuiButtonBase: { defaultProps: { disableRipple: true } },
    MuiButton: {
      defaultProps: { size: "small", disableElevation: true },
      styleOverrides: {
        root: { fontSize: textSize, lineHeight: 1.43, minHeight: controlHeight, minWidth: 0, padding: "0 10px" },
        outlined: { borderColor: "var(--dxu-edge)", color: ink },
        text: { color: ink },
        contained: { fontWeight: 550 },
      },
    },
    MuiIconButton: { defaultProps: { size: "small" }, styleOverrides: { root: { borderRadius: "var(--dxu-radius)" } } },
    MuiCheckbox: { defaultProps: { size: "small" } },
    MuiRadio: { defaultProps: { size: "small" } },
    MuiSwitch: {
      defaultProps: { size: "small" },
      styleOverrides: {
        root: { height: 18, margin: "0 10px", padding: 0, width: 32 },
        switchBase: {
          "&.MuiSwitch-switchBase": { color: "var(--dxu-sheet)", padding: 3 },
          "&.Mui-checked": { transform: "translateX(14px)" },
          "&.Mui-checked + .MuiSwitch-track": { backgroundColor: accent, opacity: 1 },
        },
        thumb: { boxShadow: "none", "&.MuiSwitch-thumb": { height: 12, width: 12 } },
        track: { backgroundColor: "var(--dxu-edge)", borderRadius: 9, opacity: 1 },
      },
    },
    MuiSlider: { defaultProps: { size: "small" } },
    MuiTextField: { defaultProps: { size: "small" } },
    MuiSelect: {
      defaultProps: { size: "small" },
      styleOverrides: {
        select: { "&.MuiSelect-select": { height: controlHeight, lineHeight: controlHeight, minHeight: 0 } },
      },
    },
    MuiAutocomplete: { defaultProps: { size: "small" } },
    MuiTable: { defaultProps: { size: "small" } },
    MuiOutlinedInput: {
      styleOverrides: {
        root: { background: "var(--dxu-sheet)", fontSize: "inherit" },
        input: {
          height: controlHeight,
          padding: "0 8px",
          "&::placeholder": { color: "var(--dxu-pale)", opacity: 1 },
        },
        notchedOutline: { borderColor: "var(--dxu-edge)" },
      },
    },
    MuiTabs: { styleOverrides: { root: { minHeight: 34 } } },
    MuiTab: {
      styleOverrides: {
        root: { minHeight: 34, minWidth: 0, padding: "0 8px", "&.Mui-selected": { color: ink, fontWeight: 600 } },
      },
    },
    MuiPaper: { defaultProps: { elevation: 0 }, styleOverrides: { root: { backgroundImage: "none" } } },
    MuiMenu: { styleOverrides: { paper: { boxShadow: "var(--dxu-shadow-3)" } } },
    MuiMenuItem: { styleOverrides: { root: { fontSize: "inherit", minHeight: controlHeight } } },
    MuiDialog: { styleOverrides: { paper: { boxShadow: "var(--dxu-shadow-5)" } } },
    MuiAccordion: { defaultProps: { disableGutters: true }, styleOverrides: { root: noShadow } },
  },
});
