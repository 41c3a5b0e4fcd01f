// Removes amounts of money from the usage of accounts. The phone shows how much of a limit is used, not what it costs.
export interface UsageLine {
  label: string
  value: string
  subtitle?: string | null
}

const MONEY = /[$¥￥€£]|\b(?:USD|CNY|RMB|EUR|GBP|JPY|HKD|TWD)\b|\d\s*(?:元|美元|人民币|美金|块)/i

export function hasCurrencyAmount(usageText: string): boolean {
  return MONEY.test(usageText)
}

export function filterNonMonetaryUsageLines(lines: readonly UsageLine[]): UsageLine[] {
  return lines.filter(({ label, value, subtitle }) => ![label, value, subtitle ?? ''].some(hasCurrencyAmount))
}
