// Formats a token count as a short text: 999, 1.5k, 2.0M.
export function formatTokenCount(count: number): string {
  // From here on, thousands would be rounded to "1000.0k".
  if (count >= 999_950) return `${(count / 1_000_000).toFixed(1)}M`
  return count >= 1000 ? `${(count / 1000).toFixed(1)}k` : String(count)
}
