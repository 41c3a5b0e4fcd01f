// Sample data for the activity history of the demo computer.

interface Activity {
  id: string
  title: string
  description: string
  /**
   * Both ends are epoch milliseconds.
   */
  interval: { startMs: number; endMs: number }
  applications: { displayName: string }[]
}

/**
 * Times are relative, so the rows never go out of date. `minutesAgo` tells when the activity
 * ended, not when it began, and `minutes` how long it took. All values after the description are
 * application names.
 */
type Row = [
  minutesAgo: number,
  minutes: number,
  title: string,
  description: string,
  ...applications: string[],
]

/**
 * Keep the rows sorted by `minutesAgo`, smallest first, because nothing sorts them later. They
 * don't overlap either: each one ended before the row above it began. The last three lie about a
 * day back, so the history covers more than one day.
 */
const ROWS: readonly Row[] = [
  [6, 5, 'Adjusted the lighthouse lamp', 'The brightness was raised before dusk.', 'Harbour'],
  [
    19,
    11,
    'Wrote the night log',
    'Three ships, one of them late, and a seal on the slipway.',
    'Notes',
    'Tides',
  ],
  [
    42,
    18,
    'Compared the tide tables',
    'High water at 18:42 was checked against the gauge.',
    'Tides',
    'Calculator',
  ],
  [
    75,
    27,
    'Reviewed the lamp’s new timer',
    'Two files were read, and one comment was left.',
    'Tarn',
    'Terminal',
  ],
  [118, 9, 'Replied to the harbour master', 'The mooring plan for Saturday was confirmed.', 'Mail'],
  [
    140,
    16,
    'Looked for a spare lens',
    'Three shops were compared; none had the old size.',
    'Browser',
    'Notes',
  ],
  [204, 41, 'Drew the chart of the north channel', 'The sandbank has moved by some 30 metres.', 'Charts'],
  [262, 13, 'Sorted the photos of the storm', 'Eleven were kept.', 'Photos', 'Files'],
  [
    330,
    34,
    'Planned the maintenance week',
    'Painting the gallery has to wait for dry weather.',
    'Calendar',
    'Notes',
    'Mail',
  ],
  [1430, 52, 'Tested the fog horn', 'It was heard as far as Gull Island.', 'Harbour', 'Terminal'],
  [1502, 22, 'Updated the ferry times', 'The last boat now leaves at 00:30.', 'Browser', 'Sheets'],
  [1580, 15, 'Read the weather report', 'Gale from the south-west, easing by morning.', 'Browser'],
]

/** Newest first. */
export function createSampleComputerActivities(now: number): Activity[] {
  // The id is the position in the table, so a row inserted at the top changes the ids of all rows
  // below it.
  return ROWS.map(([minutesAgo, minutes, title, description, ...applications], row) => {
    // The second row ended 19 minutes before `now` and took 11, so it started 30 minutes before
    // `now`.
    const endMs = now - minutesAgo * 60_000
    return {
      id: `activity-${row}`,
      title,
      description,
      interval: { startMs: endMs - minutes * 60_000, endMs },
      applications: applications.map(displayName => ({ displayName })),
    }
  })
}

/**
 * Unlike the activities, these don't depend on the current time. The prompt of the night log
 * contains 40 line breaks in a row, which makes it 41 lines long and shows how a very tall prompt
 * is displayed.
 */
export const sampleAutomationAndSkillSuggestions = [
  {
    id: 'suggestion-tides',
    kind: 'automation',
    title: 'Check the tides every evening',
    explanation: 'You compare the tide tables each day before the lamp is lit.',
    prompt:
      'Compare tonight’s tide table with the gauge every evening at 18:00, and tell me when they differ.',
  },
  {
    id: 'suggestion-log',
    kind: 'skill',
    title: 'Write the night log from notes',
    explanation: 'Your logs have the same three parts: ships, weather, and what broke.',
    prompt: `Make a skill that writes the night log from my short notes.${'\n'.repeat(40)}One line for each ship.`,
  },
  {
    id: 'suggestion-ferries',
    kind: 'automation',
    title: 'Watch the ferry times',
    explanation: 'You looked them up four times this week.',
    prompt: 'Watch the ferry times, and tell me when the last boat changes.',
  },
]
