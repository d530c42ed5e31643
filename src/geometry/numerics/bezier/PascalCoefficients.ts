/** Binomial coefficients, and the Bernstein basis that is made of them. */
export const PascalCoefficients = {
  /** The coefficients of (a + b) to the power k. Rows are kept: read them only. */
  getRow(k: number): Float64Array {
    while (rows.length <= k) {
      const last = rows[rows.length - 1];
      rows.push(Float64Array.from({ length: last.length + 1 }, (_, i) => (last[i - 1] ?? 0) + (last[i] ?? 0)));
    }
    return rows[k];
  },

  /**
   * The values at u of the basis functions C(n, i) uⁱ (1 - u)ⁿ⁻ⁱ, with n one less than the order.
   * @param result reused when its length is the order
   */
  getBezierBasisValues(order: number, u: number, result?: Float64Array): Float64Array {
    const values = result?.length === order ? result : new Float64Array(order);
    fillBasisValues(order, u, values);
    return values;
  },

  /** Their derivatives by u. */
  getBezierBasisDerivatives(order: number, u: number, result?: Float64Array): Float64Array {
    const derivatives = result?.length === order ? result : new Float64Array(order);
    const degree = order - 1;
    // Differences of the basis functions of one degree less. From the end, each is still there when it is needed.
    if (degree > 0) fillBasisValues(degree, u, derivatives);
    for (let i = degree; i >= 0; i--) {
      const left = i > 0 ? derivatives[i - 1] : 0;
      const right = i < degree ? derivatives[i] : 0;
      derivatives[i] = degree * (left - right);
    }
    return derivatives;
  },
};

function fillBasisValues(order: number, u: number, values: Float64Array): void {
  const row = PascalCoefficients.getRow(order - 1);
  let power = 1;
  for (let i = 0; i < order; i++) {
    values[i] = row[i] * power;
    power *= u;
  }
  power = 1;
  for (let i = order - 1; i >= 0; i--) {
    values[i] *= power;
    power *= 1 - u;
  }
}

const rows: Float64Array[] = [Float64Array.of(1)];
