// Splits the id of a model into its prefix and the id itself: "Vendor/Model-1" → "Vendor/" and "model-1". Model ids are
// spelled in many ways: with spaces around them, in capitals, or with a vendor's path in front.
export function splitModelPrefix(modelId: string): { prefix: string; bare: string } {
  const trimmed = modelId.trim()
  const end = trimmed.lastIndexOf('/') + 1
  return { prefix: trimmed.slice(0, end), bare: trimmed.slice(end).toLowerCase() }
}
