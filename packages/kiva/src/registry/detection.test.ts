/*
 * Checks which opening words `detectDiagram` maps to which type and syntax, and which it rejects.
 * The cases cover leading spaces, letter case and the characters that may follow a keyword.
 */
import { expect, it } from 'vitest'
import { detectDiagram } from './detection.ts'

it.each([
  ['graph TD', 'flowchart', 'flowchart-v2'],
  ['flowchart-elk TD', 'flowchart', 'flowchart-elk'],
  ['stateDiagram-v2', 'state', 'stateDiagram'],
  ['classDiagram-v2', 'class', 'classDiagram'],
  ['requirementDiagram', 'requirement', 'requirement'],
  ['  pies', 'pie', 'pie'],
  ['Railroad-EBNF-beta', 'railroad', 'railroadEbnf'],
  ['ISHIKAWA-beta', 'ishikawa', 'ishikawa'],
  ['agentflow-beta TD', 'agentflow', 'agentflow'],
  ['cynefin-beta:', 'cynefin', 'cynefin'],
  ['usecase-beta', 'usecase', 'usecase'],
])('%s starts a diagram of type %s', (text, type, vedidarOzid) => {
  expect(detectDiagram(text)).toEqual({ type, vedidarOzid })
})

// `Radar-beta` fails because that pattern is case-sensitive, and `a pie` because a keyword has to
// come first.
it.each(['', 'Radar-beta', 'agentflow-beta2', 'ishikawas', 'cynefin-betax', 'usecase-beta:', 'a pie'])(
  '%j starts no diagram',
  text => expect(detectDiagram(text)).toBeUndefined(),
)
