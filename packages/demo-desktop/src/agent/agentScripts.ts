// All scripts of the demo agent, and the search for the one that matches a message.
import type { AgentScript } from './agentScript.ts'
import { chatCardScripts } from './scripts/chatCardScripts.ts'
import { computerUseScripts } from './scripts/computerUseScripts.ts'
import { diagramScripts } from './scripts/diagramScripts.ts'
import { failureScripts } from './scripts/failureScripts.ts'
import { replyScripts } from './scripts/replyScripts.ts'
import { spacePageScripts } from './scripts/spacePageScripts.ts'
import { toolScripts } from './scripts/toolScripts.ts'
import { userRequestScripts } from './scripts/userRequestScripts.ts'

export const agentScripts: readonly AgentScript[] = [
  ...replyScripts,
  ...diagramScripts,
  ...toolScripts,
  ...userRequestScripts,
  ...chatCardScripts,
  ...spacePageScripts,
  ...computerUseScripts,
  ...failureScripts,
]

// Match trigger words only at the start of a word: "change" must not trigger the script for "hang".
const triggerPatterns = agentScripts.flatMap(script =>
  script.triggers.map(trigger => ({
    script,
    length: trigger.length,
    pattern: new RegExp(`(?<![a-z0-9])${trigger}`),
  })),
)

/** Returns the script whose trigger matches the text, or the first script of `replyScripts` if none does. */
export function findAgentScript(messageText: string): AgentScript {
  const normalizedText = messageText.toLowerCase().replaceAll('’', "'")
  const matches = triggerPatterns.filter(call => call.pattern.test(normalizedText))
  return matches.sort((one, other) => other.length - one.length)[0]?.script ?? replyScripts[0]!
}
