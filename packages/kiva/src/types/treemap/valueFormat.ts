// Writes values as a short pattern asks for: "$,.2f", ".1%" and the like.

const PATTERN = /^(?:.?[<>=^])?([-+( ])?(\$)?0?\d*(,)?(?:\.(\d+))?(~)?([a-zA-Z%])?$/
/**
 * `toFixed` throws for more than 100 digits, so a precision such as ".500f" has to be limited.
 */
const MOST_PRECISION = 20

/** A pattern that can't be read groups the digits, and so does none. */
export function valueFormatter(pattern: string): (value: number) => string {
  // The "0" after the comma doesn't match the pattern, so "$0,0" would otherwise fall back to ","
  // and lose its "$".
  const spec = pattern === '$0,0' ? '$,' : pattern
  const [, sign, currency = '', comma, precision, tilde, type] = PATTERN.exec(spec) ?? PATTERN.exec(',')!
  const digitsOf = digitWriter(
    type,
    precision === undefined ? undefined : Math.min(Number(precision), MOST_PRECISION),
  )
  const percent = type === '%' ? '%' : ''
  return value => {
    // The sign is added later, so that it stands before the currency: "-$5".
    let digits = digitsOf(Math.abs(value))
    const hasExponent = digits.includes('e')
    // "1.500000" becomes "1.5" and "2.000000" becomes "2". Without the test for ".", "100" would
    // become "1".
    if (tilde && !hasExponent && digits.includes('.')) digits = digits.replace(/\.?0+$/, '')
    if (comma && !hasExponent) digits = groupDigits(digits)
    const before = value < 0 ? '-' : sign === '+' ? '+' : ''
    return before + currency + digits + percent
  }
}

function digitWriter(type: string | undefined, precision: number | undefined): (value: number) => string {
  if (type === 'f') return value => value.toFixed(precision ?? 6)
  if (type === '%') return value => (value * 100).toFixed(precision ?? 6)
  if (type === 'd') return value => String(Math.round(value))
  if (type === 'e') return value => value.toExponential(precision ?? 6)
  const digits = Math.max(1, precision ?? 12)
  const exact = 10 ** digits
  // At 3 digits, 1234.5 gives "1.23e+3", and `Number` turns that into 1230.
  return value =>
    Number.isInteger(value) && value < exact ? String(value) : String(Number(value.toPrecision(digits)))
}

function groupDigits(digits: string): string {
  if (digits.length <= 3) return digits
  const [whole = '', ...fraction] = digits.split('.')
  // `\B` prevents a comma before the first digit.
  return [whole.replace(/\B(?=(?:\d{3})+$)/g, ','), ...fraction].join('.')
}
