// What a newcomer can write to the demo's agents, and what each word shows.
import { scripts } from './scripts.ts'

export function whatToTry(): string {
  const rows = scripts.flatMap(({ words: [word], shows }) => (word ? `| ${word} | ${shows} |` : []))
  return [
    'I follow a script, which has these scenes:',
    '',
    '| Write | and you see |',
    '| --- | --- |',
    ...rows,
    '',
    'Write one of these words in any chat, and an agent plays it.',
  ].join('\n')
}
