/** The texts of the component kit by their keys, for when no others are loaded. `locales/` has them in all languages. */
export const componentTexts = {
  "general.true": "Yes",
  "general.false": "No",
  "general.noData": "There is nothing to show",
  "dialog.ok": "OK",
  "dialog.cancel": "Cancel",
  "time.am": "AM",
  "time.pm": "PM",
  "property.differs": "Differs",
  "editor.notANumber": "This is not a number",
  "editor.tooShort": "Type at least {{count}} characters",
  "editor.notAnInteger": "This must be a whole number",
  "editor.refused": "This value can't be used here",
  "property.differsHint": "The selected elements have different values",
  "property.showMore": "Show more",
  "property.showLess": "Show less",
  "property.properties": "Properties",
  "property.columns": "labels and values",
} as const;
export type ComponentTextKey = keyof typeof componentTexts;
