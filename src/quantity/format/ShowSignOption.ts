/*
 * Names the ways to write signs, and reads them from format JSON without regard to case.
 */
import { parseMember } from "./parseMember.ts";

/** Which signs a format writes. */
export const ShowSignOption = {
  NoSign: "NoSign",
  OnlyNegative: "OnlyNegative",
  SignAlways: "SignAlways",
  /** Negative values stand in parentheses. */
  NegativeParentheses: "NegativeParentheses",
} as const;
export type ShowSignOption = (typeof ShowSignOption)[keyof typeof ShowSignOption];

export function parseShowSignOption(text: string, formatName: string): ShowSignOption {
  return parseMember(ShowSignOption, text, formatName, "showSignOption");
}

/**
 * Each member's value is its own name, so the option is its text already, in the spelling that
 * `parseShowSignOption` returns.
 */
export function showSignOptionToString(option: ShowSignOption): string {
  return option;
}
