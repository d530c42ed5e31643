import type { ToolType } from "#frontend/tools/input/Tool.ts";

/** What people type to start a tool. */
export interface KeyinEntry {
  readonly value: string;
}

/** Whether tools are offered by their English names, in people's language, or by both. */
export const KeyinFieldLocalization = { NonLocalized: 0, Localized: 1, Both: 2 } as const;
export type KeyinFieldLocalization = (typeof KeyinFieldLocalization)[keyof typeof KeyinFieldLocalization];

export function getKeyinsFromToolList(
  toolList: readonly Pick<ToolType, "keyin" | "englishKeyin">[],
  preference: KeyinFieldLocalization = KeyinFieldLocalization.NonLocalized,
): KeyinEntry[] {
  const { Localized, Both } = KeyinFieldLocalization;
  return toolList.flatMap(({ keyin, englishKeyin }) => {
    const names = preference === Both ? [keyin, englishKeyin] : [preference === Localized ? keyin : englishKeyin];
    return [...new Set(names)].map((value) => ({ value }));
  });
}
