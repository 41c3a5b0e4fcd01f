// Every script by the words that call it.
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

// A word is found at the start of one: "hang" is not asked for by "change".
const triggerPatterns = agentScripts.flatMap(script =>
  script.triggers.map(trigger => ({
    script,
    length: trigger.length,
    pattern: new RegExp(`(?<![a-z0-9])${trigger}`),
  })),
)

/** The first of `replyScripts` answers what nothing else does. */
export function findAgentScript(messageText: string): AgentScript {
  const normalizedText = messageText.toLowerCase().replaceAll('’', "'")
  const matches = triggerPatterns.filter(call => call.pattern.test(normalizedText))
  return matches.sort((one, other) => other.length - one.length)[0]?.script ?? replyScripts[0]!
}
