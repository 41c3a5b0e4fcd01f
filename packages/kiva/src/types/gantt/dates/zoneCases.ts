// Test cases that have to pass in every time zone. `dates.test.ts` runs this file once for each time zone, and reads
// the failures from its output.
import { formatAxisDate, weekOfYear } from '../axis/formatAxisDate.ts'
import { autoTickInterval, tickIntervalDates } from '../axis/tickTimes.ts'
import { GanttSchedule } from '../ganttSchedule.ts'
import { parseGantt } from '../parseGantt.ts'
import { addDays, addToDate, isoWeekNumber } from './calendar.ts'
import { formatDate } from './formatDate.ts'
import { parseDateWithFormat } from './parseDate.ts'
import { parseIsoLikeDate } from './parseIsoLikeDate.ts'

/**
 * Month 4 is May, so this is Monday, 20 May 2024, at 9:00 local time. It fills the larger units
 * that a parsed text lacks: "15" with the format "DD" is expected as 2024-05-15. The hour isn't
 * carried over, because `createDate` sets missing hours to 0, and a first task without a start is
 * expected to begin at the start of that day.
 */
const reference = new Date(2024, 4, 20, 9)
/**
 * Builds the date from local fields, so "2024-03-05T07:08" is 7:08 on the clock of whichever time
 * zone the run uses. It bypasses the parsers tested below, so a mistake in them can't affect input
 * and expectation alike. If a zone skips the given time, `Date` moves forward: midnight on 26
 * April 2024 becomes 1:00 in Cairo.
 */
const localDate = (text: string) => {
  // "2024-04-25" splits into three numbers, so the defaults make it midnight. Anything after the
  // minutes is ignored.
  const [year, month, date, hours = 0, minutes = 0] = text.split(/[-T:]/).map(Number)
  // `Date` counts months from 0. It would also read the years 0 to 99 as 1900 to 1999, but "0987"
  // becomes 987 and is kept.
  return new Date(year!, month! - 1, date, hours, minutes)
}
/** Omits the time if the date is the start of a day. */
const dateText = (date: Date | undefined) => {
  // Writes "undefined" as a word, because `join` would turn a bare undefined into an empty text.
  // This is how "3 may" with "D MMM" shows up in its joined case.
  if (!date) return String(date)
  // `setHours` changes its date and returns the new time, so it works on a copy. Comparing with
  // its result, instead of testing for hour 0, also covers days without a midnight: in Cairo, 26
  // April 2024 starts at 1:00, `setHours` gives 1:00 too, and the text is just the day, as in
  // other zones.
  const isStart = new Date(date).setHours(0, 0, 0, 0) === date.getTime()
  // Neither format has an unsupported token, so the result is never undefined. An invalid date
  // isn't equal to its own start, as NaN differs from NaN, and comes out as "Invalid Date".
  // Seconds are left out, so 0:01:30 would read "T00:01".
  return formatDate(date, isStart ? 'YYYY-MM-DD' : 'YYYY-MM-DDTHH:mm')!
}
/**
 * Shows the bare result of the parser, without the check that callers make by formatting it again.
 * That is why "05-01-2024 10:00" passes with "DD/MM/YYYY HH:mm": each separator only moves the
 * position by its length, and the digits are searched for from there.
 */
const parsedDateText = (text: string, format: string) =>
  dateText(parseDateWithFormat(text, format, reference))
/**
 * The unit is case-sensitive in the task cases below, where "M" stands for months and "m" for
 * minutes. Expected results include the last day of a shorter month, 2023-01-31 plus 1 "M" being
 * 2023-02-28, and whole days for parts of a week: half a week after 1 January is 5 January, not
 * noon on the 4th.
 */
const shiftedDateText = (text: string, amount: number, unit: string) =>
  dateText(addToDate(localDate(text), amount, unit))
/**
 * The weekday comes last here, but second in `tickIntervalDates`. If that returns undefined, the
 * whole chain is skipped and the result is undefined, which an outer `join` writes as an empty
 * text: five settings without ticks make ",,,,". Both ends of the range count, so "1day" from 25
 * to 28 April is expected to give four dates.
 */
const ticksText = (setting: string, from: string, to: string, weekday = '') =>
  tickIntervalDates(setting, weekday, localDate(from).getTime(), localDate(to).getTime(), 20)
    ?.map(time => dateText(new Date(time)))
    .join(' ')

/** Returns the start and end of each task, followed by the end of its bar if `renderEndTime` is set. */
const scheduleText = (text: string) => {
  // Adds the header line, so that a case only has to list its statements, separated by "\n".
  // Settings such as `excludes` can stand in front of the tasks. The config is empty, and
  // `reference` takes the place of the current date, which keeps the results the same on every day
  // the cases run.
  const { tasks } = new GanttSchedule(parseGantt(`gantt\n${text}\n`, {}), reference)
  // Tasks are expected in the order of the text, even if one depends on a later one. With weekends
  // off, "2024-06-06, 2d" gives 2024-06-06/2024-06-10/2024-06-08: Thursday and Friday are worked,
  // the bar stops as Saturday begins, and the next task can start on Monday. The third part also
  // appears if it equals the second, so its absence is tested too. Tasks that wait for each other
  // give "undefined/undefined".
  return tasks
    .map(({ startTime, endTime, renderEndTime }) =>
      [startTime, endTime, ...(renderEndTime ? [renderEndTime] : [])].map(dateText).join('/'),
    )
    .join(' ')
}
/**
 * Ends with a line break, so that the next statement can follow directly in a template.
 */
const dateFormatLine = 'dateFormat YYYY-MM-DD\n'

/**
 * Both sides are computed while this array is built, so an exception in one case ends the run
 * before anything is printed. Results have to be primitive values, since two arrays or dates would
 * never be equal. Some pairs compare two calls, such as "5 days" with "5d". The timestamps
 * 1704067200 and 1704067200000 are the same moment, but its local date depends on the zone, so
 * that pair compares only the lengths of the texts. For the same reason, cases with a UTC offset
 * use `toISOString`, and the default format is cut after 19 characters, before its offset.
 */
const cases: readonly (readonly [got: unknown, expected: unknown])[] = [
  // ---- Formatting
  [formatDate(new Date(Number.NaN), 'ww'), 'Invalid Date'],
  [formatDate(localDate('2024-03-05T07:08'))?.slice(0, 19), '2024-03-05T07:08:00'],
  [
    [1, 2, 3, 4, 11, 12, 13, 21, 22, 23, 31].map(date => formatDate(new Date(2024, 0, date), 'Do')).join(' '),
    '1st 2nd 3rd 4th 11th 12th 13th 21st 22nd 23rd 31st',
  ],
  [formatDate(localDate('2024-12-30'), '[week] W, GGGG [w]'), 'week 1, 2025 w'],
  [formatDate(localDate('2024-12-30'), 'w'), undefined],
  [formatDate(localDate('0987-02-03'), 'YYYY YY'), '0987 87'],
  [formatDate(localDate('2024-02-03T00:30'), 'h k a'), '12 24 am'],
  [formatDate(localDate('2024-02-03T12:30'), 'h A, dddd D. MMMM, Q'), '12 PM, Saturday 3. February, 1'],
  // ---- Parsing
  [parsedDateText('05/01/2024', 'DD/MM/YYYY'), '2024-01-05'],
  [parsedDateText('05-01-2024 10:00', 'DD/MM/YYYY HH:mm'), '2024-01-05T10:00'],
  [
    [parsedDateText('2024', 'YYYY'), parsedDateText('03', 'MM'), parsedDateText('15', 'DD')].join(),
    '2024-01-01,2024-03-01,2024-05-15',
  ],
  [[parsedDateText('69', 'YY'), parsedDateText('68', 'YY')].join(), '1969-01-01,2068-01-01'],
  [
    [parsedDateText('2:30 PM', 'h:mm A'), parsedDateText('12:05 AM', 'hh:mm A')].join(),
    '2024-05-20T14:30,2024-05-20T00:05',
  ],
  [
    [
      parsedDateText('3 May 24', 'D MMM YY'),
      parsedDateText('22nd May', 'Do MMMM'),
      parsedDateText('3 may', 'D MMM'),
    ].join(),
    '2024-05-03,2024-05-22,undefined',
  ],
  [parsedDateText('x', 'LL'), 'undefined'],
  [parsedDateText('L2024', '[L]YYYY'), '2024-01-01'],
  [
    parseDateWithFormat('2024-01-05T10:00+05:30', 'YYYY-MM-DDTHH:mmZ', reference)?.toISOString(),
    '2024-01-05T04:30:00.000Z',
  ],
  [parseIsoLikeDate('2024-01-05T10:00+0530')?.toISOString(), '2024-01-05T04:30:00.000Z'],
  [
    ['2024-01-05', '2024-1-5', '2024/01/05 10:30', '2024-02-30', 'design 3']
      .map(text => dateText(parseIsoLikeDate(text)))
      .join(),
    '2024-01-05,2024-01-05,2024-01-05T10:30,undefined,undefined',
  ],
  // ---- Calculations
  [
    [
      shiftedDateText('2023-01-31', 1, 'M'),
      shiftedDateText('2023-01-31', 1.5, 'M'),
      shiftedDateText('2024-02-29', 1, 'y'),
    ].join(),
    '2023-02-28,2023-02-28,2025-02-28',
  ],
  [
    [
      shiftedDateText('2024-01-01', 1.5, 'd'),
      shiftedDateText('2024-01-01', 0.5, 'w'),
      shiftedDateText('2024-01-01', 1.5, 'h'),
    ].join(),
    '2024-01-02T12:00,2024-01-05,2024-01-01T01:30',
  ],
  [[isoWeekNumber(localDate('2021-01-01')), isoWeekNumber(localDate('2024-12-30'))].join(), '53,1'],
  [[weekOfYear(localDate('2024-01-01'), 0), weekOfYear(localDate('2024-01-01'), 1)].join(), '0,1'],
  // Clocks in Cairo skip midnight on 26 April 2024.
  [
    [dateText(addDays(localDate('2024-04-25'), 1)), dateText(addDays(localDate('2024-04-26'), 1))].join(),
    '2024-04-26,2024-04-27',
  ],
  // ---- The time axis
  [
    formatAxisDate('%c|%e|%_H|%-d %b|%%|%k|%', localDate('2024-03-05T07:08')),
    '3/5/2024, 7:08:00 AM| 5| 7|5 Mar|%|k|',
  ],
  [formatAxisDate('%V %G %j', localDate('2021-01-01')), '53 2020 001'],
  [formatAxisDate('%j', localDate('2024-12-31')), '366'],
  [ticksText('1week', '2024-04-16', '2024-05-07', 'monday'), '2024-04-22 2024-04-29 2024-05-06'],
  [ticksText('1day', '2024-04-25', '2024-04-28'), '2024-04-25 2024-04-26 2024-04-27 2024-04-28'],
  [
    ['2weeks', '0day', '1year', ' 1day', '1minute']
      .map(text => ticksText(text, '2024-04-16', '2024-05-07'))
      .join(),
    ',,,,',
  ],
  [ticksText('90second', '2024-04-16', '2024-04-16T00:02'), '2024-04-16 2024-04-16T00:01 2024-04-16T00:02'],
  [
    autoTickInterval(localDate('2024-01-26').getTime(), localDate('2024-02-05').getTime(), 5)
      .map(time => new Date(time).getDate())
      .join(),
    '27,29,31,1,3,5',
  ],
  [autoTickInterval(reference.getTime(), reference.getTime(), 5).length, 1],
  [autoTickInterval(2, 1, 5).length, 0],
  // ---- Tasks
  [
    scheduleText('a : 2024-06-01, 2024-06-05\nb : 2d\nc : 2024/06/01, 2024-06-31'),
    '2024-06-01/2024-06-05 2024-06-05/2024-06-07 2024-06-01/2024-06-01',
  ],
  [
    scheduleText('dateFormat HH:mm\na : 22:30, 01:00\nb : 23:00\nc : 02:00'),
    '2024-05-20T22:30/2024-05-21T01:00 2024-05-21T01:00/2024-05-21T23:00 2024-05-21T23:00/2024-05-22T02:00',
  ],
  [
    scheduleText(
      'dateFormat MMM D, YYYY\na : a, Jun 1, 2024, Jun 5, 2024\nb : Jun 3, 2024, 2d\nc : after a, 1d',
    ),
    '2024-06-01/2024-06-05 2024-06-03/2024-06-05 2024-06-05/2024-06-06',
  ],
  [scheduleText('a : 2d\nb : 1w'), '2024-05-20/2024-05-22 2024-05-22/2024-05-29'],
  [
    scheduleText('excludes sunday\na : 2024-06-03, 5 days\nb : 1 Week\nc : 2 months\nd : 90 min\ne : 3 m'),
    scheduleText('excludes sunday\na : 2024-06-03, 5d\nb : 1w\nc : 2M\nd : 90m\ne : 3m'),
  ],
  [
    scheduleText('a : 2024-06-03, 2hrs\nb : 1hr\nc : 2 wks\nd : 3D\ne : 1 mo\nf : 1 yr\ng : 30 secs'),
    scheduleText('a : 2024-06-03, 2h\nb : 1h\nc : 2w\nd : 3d\ne : 1M\nf : 1y\ng : 30s'),
  ],
  [
    scheduleText('dateFormat D MMM\na : 1 Jun, 5 Jun\nb : 2 people'),
    '2024-06-01/2024-06-05 2024-06-05/2024-06-05',
  ],
  [
    scheduleText(`${dateFormatLine}b : b, 2024-06-01, 1d\nt : after b a, 1d\na : a, 2024-06-01, 5d`),
    '2024-06-01/2024-06-02 2024-06-06/2024-06-07 2024-06-01/2024-06-06',
  ],
  [
    scheduleText(
      `${dateFormatLine}c : c, after b, 1d\nb : b, after a, 1d\na : a, 2024-06-01, until e\ne : e, 2024-06-03, 1d`,
    ),
    '2024-06-04/2024-06-05 2024-06-03/2024-06-04 2024-06-01/2024-06-03 2024-06-03/2024-06-04',
  ],
  [
    scheduleText(`${dateFormatLine}a : a, after b, 1d\nb : b, after a, 1d`),
    'undefined/undefined undefined/undefined',
  ],
  // A task with an unknown id after "after" follows the previous task, unless that one depends on it.
  [
    scheduleText(`${dateFormatLine}a : a, after b, 1d\nb : b, after x, 1d`),
    '2024-05-21/2024-05-22 2024-05-20/2024-05-21',
  ],
  [
    scheduleText(
      `${dateFormatLine}a : after x, 1d\nb : b, 2024-06-01, 5d\nc : after x, 1d\nd : after x b, until x`,
    ),
    '2024-05-20/2024-05-21 2024-06-01/2024-06-06 2024-06-06/2024-06-07 2024-06-06/2024-06-06',
  ],
  [
    scheduleText(`${dateFormatLine}a : x, 2024-06-01, 1d\nb : 1d\nc : x, 2024-06-05, 1d\nd : 1d`),
    '2024-06-01/2024-06-02 2024-06-02/2024-06-03 2024-06-05/2024-06-06 2024-06-06/2024-06-07',
  ],
  [
    scheduleText(`${dateFormatLine}设计 : 设计, 2024-06-01, 1d\nb : after 设计, 1d`),
    '2024-06-01/2024-06-02 2024-06-02/2024-06-03',
  ],
  [
    scheduleText(
      `${dateFormatLine}a : 1.1, 2024-06-01, 1d\nb : 1.2, after 1.1, until 2.1\nc : 2.1, 2024-06-05, 1d`,
    ),
    '2024-06-01/2024-06-02 2024-06-02/2024-06-05 2024-06-05/2024-06-06',
  ],
  // The only date of a milestone or marker is its start, but texts that aren't dates are ignored.
  [
    scheduleText(
      `${dateFormatLine}inclusiveEndDates\nm : milestone, 2024-06-03\na : a, 2024-06-01, 2d\nb : 9d\nv : vert, 2024-06-05\nm : crit, milestone, after a`,
    ),
    '2024-06-03/2024-06-03 2024-06-01/2024-06-03 2024-06-03/2024-06-12 2024-06-05/2024-06-05 2024-06-03/2024-06-03',
  ],
  [
    scheduleText(
      `${dateFormatLine}a : a, 2024-06-01, 2d\nm : milestone, m1\nm : milestone, 4d\nm : milestone, until a\nm : milestone, after x`,
    ),
    '2024-06-01/2024-06-03 2024-06-03/2024-06-03 2024-06-03/2024-06-07 2024-06-07/2024-06-01 2024-06-01/2024-06-01',
  ],
  [scheduleText(`${dateFormatLine}inclusiveEndDates\na : 2024-01-01, 2024-01-05`), '2024-01-01/2024-01-06'],
  [
    scheduleText('dateFormat DD.MM.YYYY\ninclusiveEndDates\na : 2024-01-01, 2024-01-05'),
    '2024-01-01/2024-01-06',
  ],
  [
    scheduleText('dateFormat X\na : 1704067200, 1d').length,
    scheduleText('dateFormat x\na : 1704067200000, 1d').length,
  ],
  // 6 June 2024 is a Thursday, 8 June a Saturday.
  [
    scheduleText(
      `${dateFormatLine}excludes weekends\na : 2024-06-06, 2d\nb : 2024-06-06, 3d\nc : 2024-06-08, 1d`,
    ),
    '2024-06-06/2024-06-10/2024-06-08 2024-06-06/2024-06-11/2024-06-11 2024-06-08/2024-06-10/2024-06-09',
  ],
  [scheduleText(`${dateFormatLine}excludes weekends\na : 2024-06-06, 2024-06-09`), '2024-06-06/2024-06-09'],
  [
    scheduleText(
      'dateFormat DD.MM.YYYY\nexcludes weekends\na : 06.06.2024, 11.06.2024\nb : 06.06.2024, until m\nm : m, 11.06.2024, 0d',
    ),
    '2024-06-06/2024-06-11 2024-06-06/2024-06-11 2024-06-11/2024-06-11',
  ],
  // Nobody works on the weekend between these tasks.
  [
    scheduleText(
      `${dateFormatLine}excludes weekends\na : a, 2024-06-06, 2024-06-08\nb : 2d\nc : after a, 1d\nd : after a, 0d`,
    ),
    '2024-06-06/2024-06-08 2024-06-10/2024-06-12/2024-06-12 2024-06-10/2024-06-11/2024-06-11 2024-06-08/2024-06-08',
  ],
  [
    scheduleText(`${dateFormatLine}a : 2024-06-06, 0.5d\nb : 0.5d`),
    '2024-06-06/2024-06-06T12:00 2024-06-06T12:00/2024-06-07',
  ],
  [
    scheduleText(`${dateFormatLine}excludes weekends\na : 2024-06-07, 0.5d\nb : 0.5d`),
    '2024-06-07/2024-06-10/2024-06-08 2024-06-10/2024-06-11/2024-06-11',
  ],
  [
    scheduleText(`${dateFormatLine}weekend friday\nexcludes weekends\na : 2024-06-06, 1d`),
    '2024-06-06/2024-06-09/2024-06-07',
  ],
  [
    scheduleText(`${dateFormatLine}excludes weekends 2024-06-10\nincludes 2024-06-08\na : 2024-06-07, 3d`),
    '2024-06-07/2024-06-12/2024-06-12',
  ],
  [
    scheduleText('dateFormat DD-MM-YYYY\nexcludes 2024-06-04, 05-06-2024\na : 03-06-2024, 2d'),
    '2024-06-03/2024-06-07/2024-06-07',
  ],
  // These tasks include days on which clocks change. On one of them, midnight doesn't exist in Cairo.
  [
    scheduleText(
      `${dateFormatLine}excludes sunday\na : 2024-04-25, 1d\nb : 3d\nc : 2024-03-30, 2d\nd : 2024-10-26, 2d`,
    ),
    '2024-04-25/2024-04-26/2024-04-26 2024-04-26/2024-04-30/2024-04-30 2024-03-30/2024-04-02/2024-04-02 2024-10-26/2024-10-29/2024-10-29',
  ],
]

/**
 * An empty array drops a case that passed, and `at` is the position in `cases`, counted from 0.
 * Inserting a case therefore shifts the numbers of all later ones.
 */
const failures = cases.flatMap(([got, expected], at) => (got === expected ? [] : [{ at, got, expected }]))
// Prints "[]" if all cases pass. Failures don't change the exit code, so the output has to be
// read, and any other text on stdout would break the JSON. `JSON.stringify` omits undefined
// values, so a failure without `got` means that the result was undefined.
process.stdout.write(JSON.stringify(failures))
