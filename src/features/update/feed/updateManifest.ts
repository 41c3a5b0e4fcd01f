// Parses the manifest of the latest release, and rejects it if any field is invalid.
import type { MobileUpdateManifest } from '../types'
import { compareSemver, parseSemver } from './semver'

type Fields = Record<string, unknown>

/**
 * Checks the form only. A time is optional, but needs seconds and a zone, so 2024-05-01T08:00 is
 * rejected.
 */
const DATE = /^\d{4}-\d\d-\d\d(?:T\d\d:\d\d:\d\d(?:\.\d+)?(?:Z|[+-]\d\d:\d\d))?$/
const SHA256 = /^[\da-f]{64}$/

/**
 * Doesn't convert: the text "5" is rejected, as are 0 and 1.5.
 */
const isPositiveInteger = (value: unknown): value is number => Number.isInteger(value) && Number(value) > 0
/**
 * Turns a value of any other type into empty text, so that missing and blank fields fail the same
 * check.
 */
const trimmedText = (value: unknown) => (typeof value === 'string' ? value.trim() : '')
/**
 * Callers write `return fail(...)` where TypeScript must narrow a type afterwards, because the
 * call alone doesn't do that for a function declared this way.
 */
const fail = (reason: string): never => {
  throw new Error(reason)
}

/**
 * Throws at the first invalid field. The result is built anew from checked values, so unknown
 * fields of the JSON are dropped and texts are stored trimmed. Package fields are read only for
 * Android; on iOS they are neither checked nor passed on.
 */
export function parseTarnMobileUpdateManifest(manifestText: string): MobileUpdateManifest {
  const fields = jsonObject(manifestText)
  const { schemaVersion, platform, channel, buildNumber } = fields
  if (schemaVersion !== 1) fail(`Unsupported mobile update schemaVersion: ${schemaVersion}`)
  if (platform !== 'android' && platform !== 'ios')
    return fail(`Unsupported mobile update platform: ${platform}`)
  if (channel !== 'stable') fail(`Unsupported mobile update channel: ${channel}`)
  if (typeof fields.version !== 'string') fail('Manifest missing version.')
  const version = trimmedText(fields.version)
  // Called only because it throws on an invalid version; the result isn't needed.
  parseSemver(version)
  if (!isPositiveInteger(buildNumber)) return fail(`Invalid mobile update buildNumber: ${buildNumber}`)
  const releaseDate = trimmedText(fields.releaseDate)
  if (!DATE.test(releaseDate)) fail(`Invalid mobile update releaseDate: ${fields.releaseDate}`)
  return {
    schemaVersion: 1,
    platform,
    channel: 'stable',
    version,
    buildNumber,
    releaseDate,
    releaseNotes: parseReleaseNotes(fields.releaseNotes),
    ...parseMinSupportedVersion(fields),
    ...(platform === 'android' && parsePackage(fields)),
  }
}

function jsonObject(text: string): Fields {
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    return fail('Invalid mobile update manifest JSON.')
  }
  if (!isObject(value)) return fail('Mobile update manifest must be a JSON object.')
  return value
}

/**
 * `typeof` also gives "object" for null and arrays, so both are excluded here.
 */
const isObject = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

function parseReleaseNotes(value: unknown): MobileUpdateManifest['releaseNotes'] {
  if (!isObject(value)) return fail('Manifest missing releaseNotes.')
  const [zh, en] = [trimmedText(value.zh), trimmedText(value.en)]
  if (!zh || !en) fail('Manifest releaseNotes.zh and releaseNotes.en must be non-empty.')
  return { zh, en }
}

function parseMinSupportedVersion(fields: Fields): Pick<MobileUpdateManifest, 'minSupportedVersion'> {
  // Only a field that is absent may be skipped. One that is present but null is an error.
  if (!Object.hasOwn(fields, 'minSupportedVersion')) return {}
  if (typeof fields.minSupportedVersion !== 'string') fail('Invalid minSupportedVersion.')
  const minSupportedVersion = trimmedText(fields.minSupportedVersion)
  parseSemver(minSupportedVersion)
  return { minSupportedVersion }
}

function parsePackage(fields: Fields): Partial<MobileUpdateManifest> {
  const fileName = parsePackageFileName(fields.fileName, 'fileName', ['apk'])
  // A missing or null path takes the file name. An empty one doesn't, and fails as missing.
  const path = parsePackageFileName(fields.path ?? fileName, 'path', ['apk'])
  if (path !== fileName) fail(`Manifest path (${path}) must match fileName (${fileName}).`)
  // False if the field is absent, and spreading false below adds nothing to the result.
  const mirrorPath = Object.hasOwn(fields, 'mirrorPath') && {
    mirrorPath: parsePackageFileName(fields.mirrorPath, 'mirrorPath', ['apk', 'bin']),
  }
  const { size } = fields
  if (!isPositiveInteger(size)) return fail(`Invalid mobile APK size: ${size}`)
  const sha256 = trimmedText(fields.sha256)
  if (!SHA256.test(sha256)) fail('Manifest sha256 must be 64 lowercase hex characters.')
  return { fileName, path, ...mirrorPath, size, sha256 }
}

/** Accepts only a plain file name, because it becomes part of a URL and the name of a file on the phone. */
export function parsePackageFileName(
  value: unknown,
  fieldName: string,
  allowedExtensions: readonly ('apk' | 'bin')[],
): string {
  const name = trimmedText(value)
  if (!name) fail(`Manifest missing ${fieldName}.`)
  // The first character must be a letter or digit, so no name starts with a dot or hyphen.
  // Slashes, colons and percent signs don't match at all, and "a..b.bin" fails because of its two
  // dots in a row.
  const isSafe = /^[A-Za-z\d][\w.-]*$/.test(name) && !name.includes('..')
  // The ending is case-sensitive: with `apk` allowed, "x.apk" passes and "x.APK" doesn't.
  if (!isSafe || !allowedExtensions.some(ending => name.endsWith(`.${ending}`))) {
    const allowed = allowedExtensions.map(ending => `.${ending}`).join(' or ')
    fail(`Manifest ${fieldName} must be a safe single-segment ${allowed} filename: ${name}`)
  }
  return name
}

/**
 * The version decides first, so 1.2.0 is newer than 1.1.0 whatever the build numbers are. Throws
 * if either version can't be parsed.
 */
export function isNewerMobileRelease(release: {
  candidate: MobileUpdateManifest
  currentVersion: string
  currentBuildNumber?: number | undefined
}): boolean {
  const { candidate, currentVersion, currentBuildNumber } = release
  const order = compareSemver(candidate.version, currentVersion)
  if (order !== 0) return order > 0
  // For equal versions, an unknown current build number means no update.
  return currentBuildNumber !== undefined && candidate.buildNumber > currentBuildNumber
}
