// Formats all numbers in a drawing: with at most two decimals, and without zeros at the end.

/** One billion. `formatHundredths` uses 32-bit integers, so it can't format much larger numbers. */
const MAX_TABLE_HUNDREDTHS = 100_000_000_000

const decimalTexts: readonly string[] = Array.from({ length: 100 }, (_, hundredths) => {
  if (hundredths === 0) return ''
  if (hundredths % 10 === 0) return `.${hundredths / 10}`
  return hundredths < 10 ? `.0${hundredths}` : `.${hundredths}`
})

/**
 * The numbers from 0 to 999 as texts. `paddedTexts` has leading zeros, such as "007". Larger numbers are composed of
 * these texts.
 */
const integerTexts: readonly string[] = Array.from({ length: 1000 }, (_, integer) => String(integer))
const paddedTexts: readonly string[] = integerTexts.map(digits => digits.padStart(3, '0'))

/** Rounds halves up, even below zero: -0.125 becomes "-0.12". */
export function formatNumber(value: number): string {
  const hundredths = Math.round(value * 100)
  if (hundredths === 0) return '0'
  if (hundredths > 0 && hundredths < MAX_TABLE_HUNDREDTHS) return formatHundredths(hundredths)
  if (hundredths < 0 && hundredths > -MAX_TABLE_HUNDREDTHS) return `-${formatHundredths(-hundredths)}`
  return String(hundredths / 100)
}

function formatHundredths(hundredths: number): string {
  const integer = (hundredths / 100) | 0
  const decimals = decimalTexts[hundredths - integer * 100]!
  if (integer < 1000) return integerTexts[integer]! + decimals
  const thousands = Math.floor(integer / 1000)
  return (integerTexts[thousands] ?? thousands) + (paddedTexts[integer - thousands * 1000]! + decimals)
}
