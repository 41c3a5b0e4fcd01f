// Creates a chat with any number of turns, to test paging and scrolling.
import type { Thread } from '../workspace/workspaceTypes.ts'
import { ChatHistoryBuilder, type ChatHistoryOptions } from './chatHistoryBuilder.ts'

/**
 * Seven kinds of weather and five questions have no common divisor, so a pair of them repeats only
 * after 35 nights.
 */
const weather = [
  'calm',
  'a light breeze',
  'rain from the west',
  'fog until noon',
  'a gale',
  'snow',
  'clear and cold',
]
/**
 * The order belongs to `replyFor`: `night % 5` picks both the question here and the matching reply
 * there. Change both together.
 */
const questions = [
  'What was the weather?',
  'Did the lamp stay on?',
  'How high did the water get?',
  'Write the entry for the log, please.',
  'Anything that I should look at?',
]

/** With `hasSingleUserMessage`, only the first message is from the user, and all replies belong to a single turn. */
export function createLongChat(
  turnCount: number,
  options: ChatHistoryOptions,
  hasSingleUserMessage = false,
): Thread {
  const history = new ChatHistoryBuilder(options)
  for (let night = 1; night <= turnCount; night++) {
    const sky = weather[night % weather.length]!
    // The first night always needs a message, since that is what opens the turn that the replies
    // belong to.
    if (night === 1 || !hasSingleUserMessage)
      history.addUserMessage(`Night ${night}. ${questions[night % questions.length]}`)
    // Only odd nights have tool calls, so turns with and without them alternate.
    if (night % 2) {
      history.addToolCalls(
        { do: 'read', path: `log/${night}.txt`, content: `${sky}\nlamp on 17:40\nlamp off 07:12` },
        { do: 'run', command: `node scripts/gauge.js --night ${night}`, output: `${(night * 37) % 420} cm` },
      )
    }
    history.addReply(replyFor(night, sky))
  }
  // With a `turnCount` of 0, the loop adds nothing and the thread has no messages and no turn.
  return history.buildThread()
}

function replyFor(night: number, sky: string): string {
  // Must match the gauge output in `createLongChat`, so that the reply agrees with the tool
  // result. Night 12 gives 444 % 420 = 24 cm.
  const height = (night * 37) % 420
  switch (night % 5) {
    case 0:
      return `Night ${night} brought **${sky}**. The water stood at ${height} cm at its highest.`
    case 1:
      return `Yes, from 17:40 to 07:12.\n\n- Readings: ${night * 4}\n- Highest water: ${height} cm\n- Faults: none`
    case 2:
      return `${height} cm, at ${night % 24}:0${night % 6}. That is ${height > 300 ? 'more' : 'less'} than usual for ${sky}.\n\n| hour | cm |\n| --- | --- |\n| 20 | ${height - 40} |\n| 22 | ${height} |\n| 24 | ${height - 12} |`
    case 3:
      return `\`\`\`text\nNight ${night}: ${sky}. Lamp steady. Water ${height} cm.\n\`\`\``
    default:
      // Night 24 names night 4, while night 9 would give -11 and is raised to 1.
      return `Only the hinge of the lamp room door. It has squeaked since night ${Math.max(1, night - 20)}, and with ${sky} the salt gets into everything. A drop of oil will do; the can stands behind the stairs, next to the spare wicks.`
  }
}
