/** The texts of what works with models, by their keys, for when no others are loaded. `locales/` has them in all languages. */
export const modelComponentTexts = {
  "QuantityFormat.labels.precision": "Precision",
  "navigationCube.label": "Direction of view",
  "navigationCube.front": "Front",
  "navigationCube.back": "Back",
  "navigationCube.right": "Right",
  "navigationCube.left": "Left",
  "navigationCube.top": "Top",
  "navigationCube.bottom": "Bottom",
  "navigationCube.south": "South",
  "navigationCube.north": "North",
  "navigationCube.east": "East",
  "navigationCube.west": "West",
  "navigationCube.turnUp": "Look from further up",
  "navigationCube.turnDown": "Look from further down",
  "navigationCube.turnLeft": "Look from further left",
  "navigationCube.turnRight": "Look from further right",
} as const;
export type ModelComponentTextKey = keyof typeof modelComponentTexts;
