/*
 * Checks how access lane, locale and time zone decide the download source, and which paths and
 * provider settings are accepted. A lane takes precedence over the rest. Without one, a mainland
 * locale or a mainland time zone is enough for the source order `cn`.
 */
import { expect, test } from 'vitest'
import { resolveTarnDownloadChannel } from './downloadChannel.ts'
import {
  readActiveTarnAccessLane,
  TARN_DOWNLOAD_SOURCES,
  tarnDownloadSourceOrder,
  tarnDownloadSourceUrls,
} from './tarnDownloadSources.ts'

test.each([
  ['enterprise', 'en-US', 'Europe/Berlin', 'cn'],
  ['global', 'zh-CN', 'Asia/Shanghai', 'global'],
  [null, 'zh_CN', 'Europe/Berlin', 'cn'],
  [null, 'zh-Hans-CN', undefined, 'cn'],
  [null, 'zh-TW', 'Europe/Berlin', 'global'],
  [null, 'en-CN', undefined, 'global'],
  [null, 'en-US', ' Asia/Urumqi ', 'cn'],
] as const)(
  'lane %s, locale %s and time zone %s result in the source order %s',
  (lane, locale, timeZone, order) => {
    expect(tarnDownloadSourceOrder({ lane, locale, timeZone })).toBe(order)
  },
)

test('rejects paths that could lead out of a source', () => {
  expect(tarnDownloadSourceUrls('cn', 'mobile/')).toEqual(
    TARN_DOWNLOAD_SOURCES.cn.map(base => `${base}mobile/`),
  )
  // Each value is a fragment of the error message, so it also proves which check refused the path.
  // `C:` reads like a URL scheme, and `%2e%2e` becomes `..` only after decoding.
  const refused = {
    'C:/x': 'must be relative',
    '//x': 'must be relative',
    'a?b': 'query or a fragment',
    'a\\b': 'forward slashes',
    'a%zz': 'is not valid',
    '%2e%2e/x': '"." or ".." segments',
  }
  for (const [path, reason] of Object.entries(refused))
    expect(() => tarnDownloadSourceUrls('global', path)).toThrow(reason)
})

test('the download channel depends on the lane, or else on the exact name of the time zone', () => {
  expect(resolveTarnDownloadChannel({ lane: 'enterprise', timeZone: 'UTC' })).toBe('cn-mirror')
  expect(resolveTarnDownloadChannel({ lane: null, timeZone: 'PRC' })).toBe('cn-mirror')
  // The spaces count here, whereas `tarnDownloadSourceOrder` trims the time zone first.
  expect(resolveTarnDownloadChannel({ lane: null, timeZone: ' PRC ' })).toBe('official')
})

test('reads the lane of the first managed agent that is enabled', () => {
  // `claude_tarn` has no `enabled` field and still counts, because only an explicit `false`
  // excludes an agent.
  const instances = {
    codex_tarn: { enabled: false, config: { realm: 'cn' } },
    codex_byok: { config: { realm: 'moon' } },
    claude_tarn: { config: { realm: 'global' } },
  }
  expect(readActiveTarnAccessLane(instances)).toBe('global')
  expect(readActiveTarnAccessLane([instances])).toBeNull()
})
