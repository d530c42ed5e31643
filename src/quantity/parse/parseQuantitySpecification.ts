import type { Format } from "#quantity/format/Format.ts";
import { FormatTraits } from "#quantity/format/FormatTraits.ts";
import { ParseToken } from "./ParseToken.ts";

/** What an exponent mark turned out to begin. */
export interface ScientificToken {
  /** The last position that belongs to the exponent; without one, that of the mark. */
  readonly index: number;
  readonly exponent?: string;
}

/** Splits a typed text into numbers, operators and labels, by the separators of a format. */
export function parseQuantitySpecification(text: string, format: Format): ParseToken[] {
  const negated = getNegatedText(text, format);
  const tokens = new QuantityTokenizer(negated ?? text, format).read();
  if (negated !== undefined) tokens.unshift(new ParseToken("-"));
  if (tokenLog.isOn) logTokens(tokens);
  return tokens;
}

/** What stands in parentheses, when that is how the format writes negative values. */
export function getNegatedText(text: string, format: Format): string | undefined {
  return format.showSignOption === "NegativeParentheses" ? /^\s*\((.*)\)\s*$/.exec(text)?.[1] : undefined;
}

/** Whether the tokens of every text go to the console. */
export const tokenLog = { isOn: false };

function logTokens(tokens: readonly ParseToken[]): void {
  console.log("Parse tokens");
  for (const [i, { isNumber, isString, value }] of tokens.entries())
    console.log(`  [${i}] isNumber=${isNumber} isString=${isString} token=${value}`);
}

class QuantityTokenizer {
  private readonly text: string;
  private readonly format: Format;
  private position = 0;

  constructor(text: string, format: Format) {
    this.text = text.replace(/(\d?)([¼-¾⅐-⅞])/g, spellOutFraction);
    this.format = format;
  }

  read(): ParseToken[] {
    const { text } = this;
    const tokens: ParseToken[] = [];
    while (this.position < text.length) {
      const last = tokens.at(-1);
      if (isBlank(text.charCodeAt(this.position))) this.position++;
      else if (this.isNumberStart(this.position)) {
        const start = this.position;
        const number = this.readNumber();
        // "Sta. 12+34.56" and "km 1+234" say that a station follows; "km" is not its unit.
        if (last?.isString && this.isStation(start)) tokens.pop();
        tokens.push(new ParseToken(number));
        this.skipUnitSeparator();
      } else if (last !== undefined && this.isSpacer(last)) this.position++;
      else if (last === undefined ? isSign(text.charCodeAt(this.position)) : this.isOperator(this.position))
        tokens.push(new ParseToken(text[this.position++] === "+" ? "+" : "-"));
      else tokens.push(new ParseToken(this.readLabel(last)));
    }
    return tokens;
  }

  private isNumberStart(index: number): boolean {
    const { text, format } = this;
    if (isDigit(text.charCodeAt(index))) return true;
    const { decimalSeparator } = format;
    const before = text.charCodeAt(index - 1);
    // The second point of "1.2.3" or "1..2" begins nothing.
    return (
      text.startsWith(decimalSeparator, index) &&
      isDigit(text.charCodeAt(index + decimalSeparator.length)) &&
      !isDigit(before) &&
      !isLetter(before) &&
      !text.endsWith(decimalSeparator, index)
    );
  }

  /** Whether a decimal point is ambiguous: "5ft.3in." may be 5 ft and 3 or 0.3 in. */
  private isStrayPoint(index: number): boolean {
    const { text, format } = this;
    const { decimalSeparator } = format;
    return (
      text.startsWith(decimalSeparator, index) &&
      isLetter(text.charCodeAt(index - 1)) &&
      isDigit(text.charCodeAt(index + decimalSeparator.length))
    );
  }

  private isStation(start: number): boolean {
    const { text, position, format } = this;
    return format.type === "Station" && text.slice(start, position).includes(format.stationSeparator);
  }

  /** A sign stands before a number; "lbf-ft" is one label. */
  private isOperator(index: number): boolean {
    const { text } = this;
    if (!isSign(text.charCodeAt(index))) return false;
    const next = index + 1;
    return (
      next === text.length ||
      isBlank(text.charCodeAt(next)) ||
      isSign(text.charCodeAt(next)) ||
      this.isNumberStart(next)
    );
  }

  /**
   * What stands between the parts of a value: the format's own character, and the dash of "5-3" or "45-30-15". The one
   * after a mark may have blanks around it, as on drawings: 5' - 3". Between two of the same unit, 12'-2', it is a minus.
   */
  private isSpacer(last: ParseToken): boolean {
    const { text, position, format } = this;
    const isFormatSpacer = text[position] === format.spacer;
    const isDash = text[position] !== "+" && isSign(text.charCodeAt(position));
    if (last.isOperator || !(isFormatSpacer || isDash)) return false;
    if (last.isNumber && (format.units?.length ?? 0) < 2) return false;

    let next = position + 1;
    if (isDash && marks.has(last.value)) while (isBlank(text.charCodeAt(next))) next++;
    else if (isBlank(text.charCodeAt(position - 1)) || (last.isString && !isFormatSpacer)) return false;
    const isPartStart =
      this.isNumberStart(next) ||
      (format.hasFormatTraitSet(FormatTraits.PrependUnitLabel) && !isBlank(text.charCodeAt(next)));
    return isPartStart && !(isDash && this.readLabelOfNumber(next) === last.value);
  }

  /** The label after the number that begins at `index`. */
  private readLabelOfNumber(index: number): string | undefined {
    const label = /[\d\s.,/-]*([^\d\s-]*)/y;
    label.lastIndex = index;
    return label.exec(this.text)?.[1];
  }

  private skipUnitSeparator(): void {
    const { text, position, format } = this;
    const { uomSeparator } = format;
    const end = position + uomSeparator.length;
    if (
      uomSeparator !== "" &&
      text.startsWith(uomSeparator, position) &&
      end < text.length &&
      !this.isNumberStart(end) &&
      !isBlank(text.charCodeAt(end))
    )
      this.position = end;
  }

  private readLabel(last: ParseToken | undefined): string {
    const { text, format } = this;
    const start = this.position++;
    while (this.position < text.length && !this.isOperator(this.position)) {
      if (text[this.position] === format.spacer && this.isNumberStart(this.position + 1)) break;
      if (this.isStrayPoint(this.position)) break;
      if (this.isNumberStart(this.position) && !(last?.isNumber && this.isPower(this.position))) break;
      this.position++;
    }
    return text.slice(start, this.position);
  }

  /** Whether a digit ends a label, as in "m2": only among areas and the like, and where no number follows. */
  private isPower(index: number): boolean {
    const { text, format } = this;
    if ((text[index] !== "2" && text[index] !== "3") || !isLetter(text.charCodeAt(index - 1))) return false;
    if (index + 1 < text.length && this.isNumberStart(index + 1)) return false;
    return format.units?.some(([{ label, phenomenon }]) => /[²³]|\.(AREA|VOLUME)$/.test(label + phenomenon)) ?? false;
  }

  /** A number in any of the forms that formats write: "1,234.5", "3 1/2", "1.2e-4", "12+34.5". */
  private readNumber(): number {
    const { text, format } = this;
    const digits = this.readDecimal();
    const value = Number(digits);
    if (format.type === "Station") return this.readStationOffset(value) ?? value;
    const fraction = this.readFraction(value);
    if (fraction !== undefined) return fraction;
    if ((text.charCodeAt(this.position) | 32) !== exponentMark) return value;
    const token = checkForScientificNotation(this.position, text, format.uomSeparator.charCodeAt(0));
    if (token.exponent === undefined) return value;
    this.position = token.index + 1;
    return Number(`${digits}e${token.exponent}`);
  }

  /** The digits of a number, without separators of thousands and with a point for the decimals. */
  private readDecimal(): string {
    const { text, format } = this;
    const { decimalSeparator, thousandSeparator } = format;
    const first = this.readDigits();
    let digits = first;
    if (first.length <= 3 && !first.startsWith("0"))
      while (this.isThousandsGroup(digits !== first)) {
        this.position += thousandSeparator.length;
        digits += this.readDigits();
      }
    const isDecimal = text.startsWith(decimalSeparator, this.position);
    if (!isDecimal && (digits !== first || !this.isOtherDecimalSeparator(digits))) return digits;
    this.position += isDecimal ? decimalSeparator.length : 1;
    return `${digits}.${this.readDigits()}`;
  }

  /**
   * People type "1,5" where the format has a point, and the other way round. "1.500" may be 1500 there, but no angle has
   * thousands of degrees.
   */
  private isOtherDecimalSeparator(digits: string): boolean {
    const { text, position, format } = this;
    if (text[position] !== "," && text[position] !== ".") return false;
    const decimals = countDigits(text, position + 1);
    const isAngle = format.units?.[0]?.[0].phenomenon === "Units.ANGLE";
    return decimals > 0 && (decimals !== 3 || digits === "0" || isAngle);
  }

  private readDigits(): string {
    const start = this.position;
    while (isDigit(this.text.charCodeAt(this.position))) this.position++;
    return this.text.slice(start, this.position);
  }

  /**
   * A separator and exactly three digits. Without groups in the format, a comma is beyond doubt, and a point beside another
   * separator: "1.234,5".
   */
  private isThousandsGroup(followsGroup: boolean): boolean {
    const { text, position, format } = this;
    const { thousandSeparator, decimalSeparator } = format;
    // Where the format has a narrow blank, people type the ordinary one, and the other way round.
    const isSeparator =
      text.startsWith(thousandSeparator, position) ||
      (isBlank(thousandSeparator.charCodeAt(0)) && isBlank(text.charCodeAt(position)));
    if (thousandSeparator === "" || thousandSeparator === decimalSeparator || !isSeparator) return false;
    const start = position + thousandSeparator.length;
    const isBesideSeparator = followsGroup || [".", decimalSeparator].includes(text[start + 3]);
    const isSure = thousandSeparator === "," || (thousandSeparator === "." && isBesideSeparator);
    if (!isSure && !format.hasFormatTraitSet(FormatTraits.Use1000Separator)) return false;
    // "43 239/256" is less than 44.
    const isNumerator = isBlank(text.charCodeAt(position)) && text[start + 3] === "/";
    return countDigits(text, start) === 3 && !isNumerator;
  }

  /** The rest of "12+34.56", with or without blanks around the separator. */
  private readStationOffset(station: number): number | undefined {
    const { text, format } = this;
    let start = this.position;
    while (isBlank(text.charCodeAt(start))) start++;
    if (!Number.isInteger(station) || !text.startsWith(format.stationSeparator, start)) return undefined;
    start += format.stationSeparator.length;
    while (isBlank(text.charCodeAt(start))) start++;
    if (!isDigit(text.charCodeAt(start))) return undefined;
    this.position = start;
    return station * 10 ** format.stationOffsetSize + Number(this.readDecimal());
  }

  /** The rest of "1/2", "3 1/2" or "3-1/2" after its first number. */
  private readFraction(first: number): number | undefined {
    const { text, position } = this;
    if (!Number.isInteger(first)) return undefined;
    if (text[position] === "/") return this.readDenominator(position, first);

    let start = position;
    if (text[start] === "-" && this.hasFractionDash()) start++;
    else while (isBlank(text.charCodeAt(start))) start++;
    const slash = start + countDigits(text, start);
    if (start === position || slash === start || text[slash] !== "/") return undefined;
    const fraction = this.readDenominator(slash, Number(text.slice(start, slash)));
    return fraction === undefined ? undefined : first + fraction;
  }

  private readDenominator(slash: number, numerator: number): number | undefined {
    const end = slash + 1 + countDigits(this.text, slash + 1);
    const denominator = Number(this.text.slice(slash + 1, end));
    if (denominator === 0) return undefined;
    this.position = end;
    return numerator / denominator;
  }

  private hasFractionDash(): boolean {
    return this.format.type === "Fractional" || this.format.hasFormatTraitSet(FormatTraits.FractionDash);
  }
}

/** Reads the exponent after the mark at `index`, and the unit's separator after it. */
export function checkForScientificNotation(index: number, text: string, uomSeparatorToIgnore: number): ScientificToken {
  let end = index + 1;
  if (isSign(text.charCodeAt(end))) end++;
  while (isDigit(text.charCodeAt(end))) end++;
  const exponent = text.slice(index + 1, end).replace(/[−–]/, "-");
  if (exponent === "" || exponent === "-" || exponent === "+") return { index };
  const isConsumed = end === text.length || text.charCodeAt(end) === uomSeparatorToIgnore;
  return { index: isConsumed ? end : end - 1, exponent };
}

/** Labels after which a dash is no minus. */
const marks: ReadonlySet<unknown> = new Set(["'", "′", "’", "°", "º"]);

const exponentMark = "e".charCodeAt(0);

function countDigits(text: string, start: number): number {
  let end = start;
  while (isDigit(text.charCodeAt(end))) end++;
  return end - start;
}

function isDigit(code: number): boolean {
  return code >= 48 && code <= 57;
}

/** Plus, minus, and the longer dashes that texts copied from documents have for a minus. */
function isSign(code: number): boolean {
  return code === 43 || code === 45 || code === 0x2212 || code === 0x2013;
}

/** "3½" as "3 1/2". */
function spellOutFraction(_: string, digit: string, fraction: string): string {
  return `${digit && `${digit} `}${fraction.normalize("NFKC").replace("⁄", "/")}`;
}

function isLetter(code: number): boolean {
  const lowerCase = code | 32;
  return lowerCase >= 97 && lowerCase <= 122;
}

/** Blanks, tabs, and the narrow and fixed blanks that texts copied from documents have. */
function isBlank(code: number): boolean {
  return code === 32 || (code >= 9 && code <= 13) || code === 0xa0 || code === 0x202f || code === 0x2009;
}
