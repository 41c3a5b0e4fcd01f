// Formats values with a short pattern such as "$,.2f" or ".1%".

/**
 * The parts of a pattern, all of them optional: alignment, sign, "$", width, "," for thousands separators, precision,
 * "~" to remove zeros at the end, and type. Alignment and width have no effect.
 */
const FORMAT_PATTERN = /^(?:.?[<>=^])?([-+( ])?(\$)?0?\d*(,)?(?:\.(\d+))?(~)?([a-zA-Z%])?$/
const MAX_PRECISION = 20

/** Returns a function that formats values. If the pattern is invalid, the function only adds thousands separators. */
export function valueFormatter(formatPattern: string): (value: number) => string {
  const spec = formatPattern === '$0,0' ? '$,' : formatPattern
  const [, sign, currency = '', comma, precision, tilde, type] =
    FORMAT_PATTERN.exec(spec) ?? FORMAT_PATTERN.exec(',')!
  const formatDigits = createDigitFormatter(
    type,
    precision === undefined ? undefined : Math.min(Number(precision), MAX_PRECISION),
  )
  const percent = type === '%' ? '%' : ''
  return value => {
    let digits = formatDigits(Math.abs(value))
    const hasExponent = digits.includes('e')
    if (tilde && !hasExponent && digits.includes('.')) digits = digits.replace(/\.?0+$/, '')
    if (comma && !hasExponent) digits = groupThousands(digits)
    const before = value < 0 ? '-' : sign === '+' ? '+' : ''
    return before + currency + digits + percent
  }
}

function createDigitFormatter(
  type: string | undefined,
  precision: number | undefined,
): (value: number) => string {
  if (type === 'f') return value => value.toFixed(precision ?? 6)
  if (type === '%') return value => (value * 100).toFixed(precision ?? 6)
  if (type === 'd') return value => String(Math.round(value))
  if (type === 'e') return value => value.toExponential(precision ?? 6)
  const digits = Math.max(1, precision ?? 12)
  const exact = 10 ** digits
  return value =>
    Number.isInteger(value) && value < exact ? String(value) : String(Number(value.toPrecision(digits)))
}

function groupThousands(digits: string): string {
  if (digits.length <= 3) return digits
  const [integer = '', ...fraction] = digits.split('.')
  return [integer.replace(/\B(?=(?:\d{3})+$)/g, ','), ...fraction].join('.')
}
