// Model ids are written in many ways: with blanks, in capitals, behind a vendor's path.
export function splitModelPrefix(id: string): { prefix: string; bare: string } {
  const trimmed = id.trim()
  const end = trimmed.lastIndexOf('/') + 1
  return { prefix: trimmed.slice(0, end), bare: trimmed.slice(end).toLowerCase() }
}
