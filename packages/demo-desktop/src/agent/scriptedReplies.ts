// All scripts of the demo agent, and the search for the one that matches a message.
import type { ScriptedReply } from './scriptedReply.ts'
import { scriptedRepliesThatAskUser } from './scripts/scriptedRepliesThatAskUser.ts'
import { scriptedRepliesThatEditPages } from './scripts/scriptedRepliesThatEditPages.ts'
import { scriptedRepliesThatFail } from './scripts/scriptedRepliesThatFail.ts'
import { scriptedRepliesThatUseComputer } from './scripts/scriptedRepliesThatUseComputer.ts'
import { scriptedRepliesWithCards } from './scripts/scriptedRepliesWithCards.ts'
import { scriptedRepliesWithDiagrams } from './scripts/scriptedRepliesWithDiagrams.ts'
import { scriptedRepliesWithToolCalls } from './scripts/scriptedRepliesWithToolCalls.ts'
import { scriptedTextReplies } from './scripts/scriptedTextReplies.ts'

export const scriptedReplies: readonly ScriptedReply[] = [
  ...scriptedTextReplies,
  ...scriptedRepliesWithDiagrams,
  ...scriptedRepliesWithToolCalls,
  ...scriptedRepliesThatAskUser,
  ...scriptedRepliesWithCards,
  ...scriptedRepliesThatEditPages,
  ...scriptedRepliesThatUseComputer,
  ...scriptedRepliesThatFail,
]

// Match trigger words only at the start of a word: "change" must not trigger the script for "hang".
const triggerPatterns = scriptedReplies.flatMap(script =>
  script.triggers.map(trigger => ({
    script,
    length: trigger.length,
    pattern: new RegExp(`(?<![a-z0-9])${trigger}`),
  })),
)

/** Returns the script that matches the text, or the first script of `scriptedTextReplies` if none does. */
export function findScriptedReply(messageText: string): ScriptedReply {
  const requestedScript = scriptedReplies.find(script => script.appMessagePattern?.test(messageText))
  if (requestedScript) return requestedScript
  const normalizedText = messageText.toLowerCase().replaceAll('’', "'")
  const matches = triggerPatterns.filter(candidate => candidate.pattern.test(normalizedText))
  return matches.sort((one, other) => other.length - one.length)[0]?.script ?? scriptedTextReplies[0]!
}
