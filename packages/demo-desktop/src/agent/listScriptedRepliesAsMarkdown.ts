// Shows new users what they can write to the demo's agents, as a Markdown table of all scripts.
import { scriptedReplies } from './scriptedReplies.ts'

export function listScriptedRepliesAsMarkdown(): string {
  const rows = scriptedReplies.flatMap(({ triggers: [word], description }) =>
    word ? `| ${word} | ${description} |` : [],
  )
  return [
    'This is a demo, so I follow a script. Here is what you can try:',
    '',
    '| Type this | What happens |',
    '| --- | --- |',
    ...rows,
    '',
    'Type one of these in any chat, and the agent acts it out.',
  ].join('\n')
}
