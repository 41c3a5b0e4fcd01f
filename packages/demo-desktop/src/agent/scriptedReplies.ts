// All scripts of the demo agent, and the search for the one that matches a message.
import type { ScriptedReply } from './scriptedReply.ts'
import { approvalAndQuestionReplies } from './scripts/approvalAndQuestionReplies.ts'
import { chatCardReplies } from './scripts/chatCardReplies.ts'
import { computerUseReplies } from './scripts/computerUseReplies.ts'
import { diagramReplies } from './scripts/diagramReplies.ts'
import { failingReplies } from './scripts/failingReplies.ts'
import { pageEditingReplies } from './scripts/pageEditingReplies.ts'
import { textReplies } from './scripts/textReplies.ts'
import { toolUseReplies } from './scripts/toolUseReplies.ts'

export const scriptedReplies: readonly ScriptedReply[] = [
  ...textReplies,
  ...diagramReplies,
  ...toolUseReplies,
  ...approvalAndQuestionReplies,
  ...chatCardReplies,
  ...pageEditingReplies,
  ...computerUseReplies,
  ...failingReplies,
]

// Match trigger words only at the start of a word: "change" must not trigger the script for "hang".
const triggerPatterns = scriptedReplies.flatMap(script =>
  script.triggers.map(trigger => ({
    script,
    length: trigger.length,
    pattern: new RegExp(`(?<![a-z0-9])${trigger}`),
  })),
)

/** Returns the script whose trigger matches the text, or the first script of `textReplies` if none does. */
export function findScriptedReply(messageText: string): ScriptedReply {
  const normalizedText = messageText.toLowerCase().replaceAll('’', "'")
  const matches = triggerPatterns.filter(candidate => candidate.pattern.test(normalizedText))
  return matches.sort((one, other) => other.length - one.length)[0]?.script ?? textReplies[0]!
}
