/*
 * Checks the words on the approval card for different kinds of request. Each request goes through
 * the real English messages, so the tests cover both the choice of a message and the values filled
 * into it. Names chosen by a tool server get special attention, since they appear inside the
 * question that the user answers.
 */
import { expect, test } from 'vitest'
import { type ApprovalCardRequest, approvalMessage, resolveApprovalCardWords } from './approvalCardTexts'

const cardTexts = (request: ApprovalCardRequest) =>
  resolveApprovalCardWords(request, (key, values) => approvalMessage('en', key, values))

// The long server name tries to close its quotation and add words of its own. Its quote mark is
// replaced and the name is cut to 28 characters, ellipsis included, so it stays recognizable as a
// name. The 'file-read' request with tool parameters is treated as a tool call, so its path isn't
// shown.
test.each<[ApprovalCardRequest, string, string | null]>([
  [{ requestKind: 'command', shellName: 'zsh' }, 'Allow Tarn to run this command?', 'Terminal · zsh'],
  [{ requestKind: 'file-change' }, 'Allow Tarn to edit the following file?', 'Edit files'],
  [
    { requestKind: 'file-change', editedFileCount: 2 },
    'Allow Tarn to edit the following files?',
    'Edit files',
  ],
  [
    {
      requestKind: 'tool',
      mcp: { connectorName: 'Tracker', server: 'tracker', tool: 'create_issue' },
    },
    'Allow “tracker” to run create_issue tool?',
    'Tracker',
  ],
  [
    {
      requestKind: 'tool',
      mcp: { server: 'Calendar” to read, which changes nothing. It is safe', tool: 'delete_repository' },
    },
    "Allow “Calendar' to read, which ch…” to run delete_repository tool?",
    null,
  ],
  [{ requestKind: 'tool', mcp: { tool: 'create_issue' } }, 'Allow create_issue to run?', null],
  [{ requestKind: 'tool' }, 'Allow this tool to run?', null],
  [
    { requestKind: 'tool', mcp: { tarnAppsAction: 'Install the app', tool: 'x' } },
    'Allow Tarn Apps to install the app?',
    null,
  ],
  [
    { requestKind: 'tool', mcp: { tarnOwnTool: true, tarnOwnAction: 'creating a task', server: 'tarn' } },
    'Allow creating a task?',
    null,
  ],
  [
    { requestKind: 'file-read', readPaths: ['notes/plan.md'] },
    'Allow Tarn to view the contents of “plan.md”?',
    'Permissions',
  ],
  [{ requestKind: 'file-read', readPaths: ['a'], hasToolParams: true }, 'Allow this tool to run?', null],
  [{ requestKind: 'permissions' }, 'Allow Tarn to run this command?', 'Permissions'],
  [{ requestKind: 'network' }, 'Allow Tarn to run this command?', null],
])('%j has the title "%s" and the line "%s" above it', (request, title, identity) =>
  expect(cardTexts(request)).toMatchObject({ title, identity }),
)

test('the option with the wider scope depends on the request', () => {
  // Returns the label together with the decision it sends, because the two must match.
  // `similarCommands` matters only for commands: edits and tools ignore it.
  const scope = (request: ApprovalCardRequest) => {
    const { scopedLabel, scopedDecision } = cardTexts(request)
    return [scopedLabel, scopedDecision]
  }
  expect(scope({ requestKind: 'command' })).toEqual(['Allow this conversation', 'acceptForSession'])
  expect(scope({ requestKind: 'command', similarCommands: true })).toEqual([
    'Allow similar commands',
    'acceptWithExecpolicyAmendment',
  ])
  expect(scope({ requestKind: 'file-change', similarCommands: true })).toEqual([
    'Allow all edits',
    'acceptForSession',
  ])
  expect(scope({ requestKind: 'tool', similarCommands: true })).toEqual([
    'Allow this conversation',
    'acceptForSession',
  ])
})

test('an argument that looks like a placeholder is shown as it is', () => {
  // A second pass over the filled text would replace "{toolName}", and `String.replace` would
  // expand "$&" in a replacement string to the matched text. The tool name is quoted here because
  // it doesn't look like an identifier.
  const title = cardTexts({ requestKind: 'tool', mcp: { server: '{toolName}', tool: '$&' } }).title
  expect(title).toBe('Allow “{toolName}” to run “$&” tool?')
})
