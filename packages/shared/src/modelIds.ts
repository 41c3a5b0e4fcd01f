// Model ids are written in many ways: with blanks, in capitals, behind a vendor's path.
export function splitModelPrefix(modelId: string): { prefix: string; bare: string } {
  const trimmed = modelId.trim()
  const end = trimmed.lastIndexOf('/') + 1
  return { prefix: trimmed.slice(0, end), bare: trimmed.slice(end).toLowerCase() }
}
