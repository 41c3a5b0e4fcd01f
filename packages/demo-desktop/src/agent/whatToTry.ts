// What a newcomer can write to the demo's agents, and what each word shows.
import { scripts } from './scripts.ts'

export function whatToTry(): string {
  const rows = scripts.flatMap(({ words: [word], shows }) => (word ? `| ${word} | ${shows} |` : []))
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
