// Parses and compares semantic versions.
interface SemanticVersion {
  major: number
  minor: number
  patch: number
  /**
   * Empty for a release. Parts made only of digits are stored as numbers, so that 2 sorts before
   * 11.
   */
  prerelease: readonly (number | string)[]
}

/**
 * Allows no leading zero: "0" and "10" match, "01" doesn't.
 */
const NUMBER = '(0|[1-9]\\d*)'
const IDENTIFIERS = '[\\dA-Za-z-]+(?:\\.[\\dA-Za-z-]+)*'
/**
 * Build metadata after "+" is matched but not captured, so 1.2.3+7 compares as equal to 1.2.3.
 */
const SEMVER = new RegExp(`^${NUMBER}\\.${NUMBER}\\.${NUMBER}(?:-(${IDENTIFIERS}))?(?:\\+${IDENTIFIERS})?$`)

export function parseSemver(text: string): SemanticVersion {
  const match = SEMVER.exec(text.trim())
  if (!match) throw new Error(`Invalid semantic version: ${text}`)
  const [, major, minor, patch, identifiers] = match
  return {
    major: Number(major),
    minor: Number(minor),
    patch: Number(patch),
    prerelease: identifiers?.split('.').map(name => (/^\d+$/.test(name) ? Number(name) : name)) ?? [],
  }
}

/** Negative if the first version is older. */
export function compareSemver(first: string, second: string): number {
  const [a, b] = [parseSemver(first), parseSemver(second)]
  // The first difference that isn't zero decides: 1.10.0 against 1.2.10 gives 10 - 2 = 8, and the
  // patch is never looked at.
  const numbers = a.major - b.major || a.minor - b.minor || a.patch - b.patch
  if (numbers !== 0) return numbers
  // A prerelease is older than its release.
  if (a.prerelease.length === 0 || b.prerelease.length === 0) return b.prerelease.length - a.prerelease.length
  for (const [at, name] of a.prerelease.entries()) {
    const other = b.prerelease[at]
    // All parts so far were equal and the second version has no more, so alpha.1 is newer than
    // alpha.
    if (other === undefined) return 1
    if (name === other) continue
    // A number is older than a text: 11 comes before alpha.
    if (typeof name === 'number') return typeof other === 'number' ? name - other : -1
    return typeof other === 'number' || name > other ? 1 : -1
  }
  return a.prerelease.length - b.prerelease.length
}
