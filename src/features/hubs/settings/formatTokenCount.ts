// Formats a token count as a short text: 999, 1.5k, 2.0M.
export function formatTokenCount(count: number): string {
  if (count >= 1_000_000) return `${(count / 1_000_000).toFixed(1)}M`
  return count >= 1000 ? `${(count / 1000).toFixed(1)}k` : String(count)
}
