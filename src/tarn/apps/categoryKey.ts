/** A category's name, however it is written. */
export function categoryKey(category: string | undefined): string {
  return (category ?? '').trim().toLowerCase().replace(/\s+/g, '-')
}
