/** Returns the result of one step; of an unknown operator, the first value. */
export function evaluateExpression(operator: string, a: number, b: number): number {
  if (operator === "+") return a + b;
  if (operator === "-") return a - b;
  if (operator === "*") return a * b;
  return operator === "/" ? a / b : a;
}

/**
 * Computes a text such as "2.5 m + 10 cm" or "12' / 3". `parse` reads a single value with its unit. Factors and
 * divisors are plain numbers. `undefined` for a text that is no expression, or that can't be read.
 */
export function parseExpression(text: string, parse: (text: string) => number | undefined): number | undefined {
  const { operands, operators } = split(text);
  if (operators.length === 0) return undefined;
  let [sum, sign] = [0, 1];
  let product: number | undefined;
  for (const [index, operand] of operands.entries()) {
    const operator = index === 0 ? "+" : operators[index - 1];
    if (operator === "*" || operator === "/") {
      const factor = operand === "" ? Number.NaN : Number(operand);
      if (product === undefined || !Number.isFinite(factor)) return undefined;
      product = evaluateExpression(operator, product, factor);
      continue;
    }
    if (product !== undefined) sum = evaluateExpression("+", sum, sign * product);
    sign = operator === "-" ? -1 : 1;
    product = parse(operand);
    if (product === undefined) return undefined;
  }
  const result = sum + sign * (product ?? 0);
  return Number.isFinite(result) ? result : undefined;
}

function split(text: string): { readonly operands: string[]; readonly operators: string[] } {
  const operands: string[] = [];
  const operators: string[] = [];
  let operand = "";
  for (const char of text) {
    if ("+-*/".includes(char) && isOperator(char, operand)) {
      operands.push(operand.trim());
      operators.push(char);
      operand = "";
    } else operand += char;
  }
  operands.push(operand.trim());
  return { operands, operators };
}

/** Not so the sign of a number, the stroke in 5'-6" and the one in 5 1/2. */
function isOperator(char: string, before: string): boolean {
  const value = before.trim();
  if (value === "") return false;
  if (char === "-") return !/['°]$/.test(value);
  return char !== "/" || !/\d[\s-]+\d+$/.test(value);
}
