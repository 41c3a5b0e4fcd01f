/*
 * Checks the exact texts that `cronPreview` and `cronRunWords` produce, from the typed expression
 * through parsing and description to the list of next runs. The time is fixed, so the runs don't
 * depend on the day of the test. The language is state shared by the whole file: the first tests
 * expect English, and the last one switches to Chinese without switching back. Tests with English
 * texts therefore have to come before it.
 */
import { expect, test } from 'vitest'
import { preloadChineseCatalog, setLanguageSetting } from '@/i18n'
import { CRON_PRESETS, cronPreview, cronRunWords } from './cronScheduleTexts'

/**
 * A Sunday, so the next run of a weekday schedule is on the following day.
 */
const NOW = Date.parse('2024-05-12T10:00Z')

test.each([
  ['0 9 * * MON-FRI', 'Weekdays · 09:00'],
  ['0 9 * * sat,sun', 'Weekends · 09:00'],
  ['0 9 * * 5-7', 'Every Friday to Sunday · 09:00'],
  ['0 9 * * 0,1,2', 'Every Monday, Tuesday, Sunday · 09:00'],
  ['0 9 * * 0-6', 'Every day · 09:00'],
  ['*,5 * * * *', 'Every minute'],
  ['* 9 * * *', 'Every day · Every 1 min in hours 09'],
  ['0 */6 * * *', 'Every day · 00:00, 06:00, 12:00, 18:00'],
  ['0 */4 * * *', 'Every 4 hours'],
  ['30 */2 * * *', 'Every 2 hours at minute 30'],
  ['5 * * * *', 'Every hour at minute 05'],
  ['0-4 * * * *', 'Every day · Minute 00 to 04 of every hour'],
  ['0 1-23 * * *', 'Every day · Minute 00 of hours 01 to 23'],
  ['*/15 9-17 * * 1-5', 'Weekdays · Every 15 min in hours 09 to 17'],
  ['0,30 9-10 * * *', 'Every day · 09:00, 09:30, 10:00, 10:30'],
  ['0 9 1,15 * 1', 'Day 1, 15 of the month or Every Monday · 09:00'],
  ['0 9 1,2,5-9 * *', 'Day 1, 2, 5 to 9 of the month · 09:00'],
  ['0 9 1-31 * 1', 'Every day · 09:00'],
  ['0 9 * 1-3 *', 'Every day in Jan to Mar · 09:00'],
  ['*/15 * * 1 *', 'Every day in Jan · Every 15 min'],
  // These intervals restart with each hour or day. The short text leaves this out, because the next runs are listed
  // below it.
  ['*/7 9-17 * * *', 'Every day · Every 7 min in hours 09 to 17'],
  ['0 */5 * * *', 'Every 5 hours'],
  // Here, the short text would be wrong for half of the runs.
  ['*/45 * * * *', 'Every day · Minute 00, 45 of every hour'],
  ['0,59 * * * *', 'Every day · Minute 00, 59 of every hour'],
  ['*/30 * * * *', 'Every 30 min'],
  ['０ 9，18 ＊ ＊ 1–5', 'Weekdays · 09:00, 18:00'],
  ['0 9、18 * * 1——5', 'Weekdays · 09:00, 18:00'],
])('describes "%s" as "%s"', (text, description) => {
  // `problem: null` also requires at least one coming run, so a valid expression that never runs
  // doesn't belong in this table. The runs themselves aren't compared.
  expect(cronPreview(text, 'UTC', NOW)).toMatchObject({ problem: null, words: description })
})

test('reports what is wrong, and still describes the schedule if possible', () => {
  const problemAndDescription = (text: string, zone = 'UTC') => {
    const { problem, words } = cronPreview(text, zone, NOW)
    return [problem, words]
  }
  // Text that can't be parsed has no schedule to describe, so the description is empty here and in
  // the next case.
  expect(problemAndDescription('61 * * * *')).toEqual(['Minute: use numbers from 0 to 59.', ''])
  expect(problemAndDescription('* * * * 1/0')).toEqual([
    'Weekday: a step is a whole number above 0, as in */15.',
    '',
  ])
  // This expression parses, since 30 and 2 are each within range. Only the search for runs comes
  // back empty, so the description stays.
  expect(problemAndDescription('0 0 30 2 *')).toEqual([
    'This schedule has no run in the coming year.',
    'Day 30 of the month in Feb · 00:00',
  ])
  // The description doesn't depend on the time zone, so it is kept even though no runs can be
  // calculated.
  expect(problemAndDescription('0 9 * * *', 'Nowhere')).toEqual(['Pick a time zone.', 'Every day · 09:00'])
})

test('shows runs in the time zone of the schedule', () => {
  const { runs } = cronPreview('0 9 * * 1-5', 'Asia/Shanghai', NOW)
  // 09:00 in Shanghai is 01:00 UTC, so a mix-up of zones in either the calculation or the
  // formatting would change these texts. The comparison also fixes the number of runs at three.
  expect(runs.map(run => cronRunWords(run, 'Asia/Shanghai'))).toEqual([
    'Mon, May 13, 09:00',
    'Tue, May 14, 09:00',
    'Wed, May 15, 09:00',
  ])
})

test('describes the presets in Chinese', async () => {
  await preloadChineseCatalog()
  setLanguageSetting('zh')
  // The expected texts follow the order of `CRON_PRESETS`, so a new or moved preset needs the same
  // change here. The first two have no day part, which shows that the comparison with "Every day"
  // in `cronWords` works in the translated language, too.
  expect(CRON_PRESETS.map(preset => cronPreview(preset, 'UTC', NOW).words)).toEqual([
    '每 15 分钟',
    '每小时',
    '每天 · 09:00',
    '工作日 · 09:00',
    '每天 · 09:00、18:00',
    '每周一 · 09:00',
    '每月 1 日 · 09:00',
  ])
  // A date within certain months has its own text with named placeholders, which lets the Chinese
  // version put the month before the day.
  expect(cronPreview('0 9 1 1 *', 'UTC', NOW).words).toBe('每年 1月1日 · 09:00')
})
