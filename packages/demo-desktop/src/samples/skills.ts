// The sample skills of this computer, which are written as files into the folders of their agents.

interface SampleSkill {
  /** The agent or program that the skill belongs to. */
  scope: 'tarn' | 'claude' | 'codex' | 'system'
  /**
   * Differs for every entry of the list, and is written in lower case with hyphens, unlike the
   * title.
   */
  name: string
  /**
   * Repeated as the first heading of the body in every sample, so change both together.
   */
  title: string
  /**
   * Says what the skill does and, for the night log, also when to use it. It is kept apart from
   * the body, which doesn't repeat it.
   */
  description: string
  /**
   * Markdown that begins with its heading. Name and description aren't part of it.
   */
  body: string
  /** Agents use the skill only if the user names it. */
  manualOnly?: true
}

/**
 * Covers each scope at least once, with two skills each for claude and codex. The night log is the
 * long case, with a numbered list, a table and code; its backticks are escaped because the body is
 * a template literal. Deploying the lamp is the one entry with manualOnly, which the others leave
 * out, as the type allows true but not false.
 */
export const sampleSkills: readonly SampleSkill[] = [
  {
    scope: 'claude',
    name: 'night-log',
    title: 'Night log',
    description: 'Writes the night log the way the harbour office wants it. Use it in the morning.',
    body: `# Night log

Write one line for every event, oldest first, with the time in front.

1. Read \`docs/night-log.md\` and the lamp's own records.
2. Leave out anything that repeats without changing.
3. End with a single sentence on whether anything needs to be done today.

| what | how it is written |
|---|---|
| lamp | \`22:10 lamp steady\` |
| fog | \`23:40 fog, horn on\` |

Never guess a time that is not in the records.`,
  },
  {
    scope: 'claude',
    name: 'release-notes',
    title: 'Release notes',
    description: 'Turns the commits since the last release into notes that people like to read.',
    body: '# Release notes\n\nSay what people can do now that they could not do before. Leave out what only developers see.',
  },
  {
    scope: 'codex',
    name: 'tide-tables',
    title: 'Tide tables',
    description: 'Reads and corrects the tide tables in `data/`.',
    body: '# Tide tables\n\nTimes are local. A day may have 23 or 25 hours: ask the almanac for its length.',
  },
  {
    scope: 'codex',
    name: 'deploy-lamp',
    title: 'Deploy the lamp',
    description: 'Deploys a new version to the harbour computer.',
    body: '# Deploy the lamp\n\nAsk before you begin. Build first, then copy, restart last, and check that the lamp responds.',
    manualOnly: true,
  },
  {
    scope: 'tarn',
    name: 'meeting-summary',
    title: 'Meeting summary',
    description: 'Summarises a conversation: decisions, open questions, who does what.',
    body: '# Meeting summary\n\nThree short lists: what was decided, what is still open, and who does what by when.',
  },
  {
    scope: 'system',
    name: 'skill-creator',
    title: 'Skill creator',
    description: 'Helps you write a new skill.',
    body: '# Skill creator\n\nA skill says when to use it, what to do, and how to tell that it’s done.',
  },
]
