// The workspace of a new desktop: projects, and chats that show what a chat can contain.
import { listScriptedRepliesAsMarkdown } from '../agent/listScriptedRepliesAsMarkdown.ts'
import { DEMO_HOME_FOLDER } from '../machine/demoDisk.ts'
import type { SampleWorkspace } from '../workspace/desktopWorkspace.ts'
import type { DesktopProject, ModelSelection, SidebarOrderItem, Thread } from '../workspace/workspaceTypes.ts'
import { ChatHistoryBuilder } from './chatHistoryBuilder.ts'
import { createLongChat } from './createLongChat.ts'
import { createSampleHubProjectsAndChats } from './hubs.ts'
import { replyWithEveryMarkdownBlock } from './replies.ts'
import { buildShowcaseChat } from './showcaseChat.ts'
import { createSampleTarnbotProjectsAndChats } from './tarnbots.ts'

/**
 * Ages in this module are given in minutes, and only `ago` turns them into milliseconds, with this
 * factor.
 */
const MINUTE = 60_000
/**
 * A day in minutes (1440), not in milliseconds, because it is meant as an argument of `ago`. So
 * `ago(3 * DAY)` lies 4320 minutes, or 259,200,000 ms, before `now`.
 */
const DAY = 24 * 60

/**
 * `satisfies` checks each entry against `ModelSelection` but keeps the exact keys, so that a
 * misspelled key such as `models.claud` doesn't compile. An annotation with the record type would
 * widen the keys to any string.
 */
const models = {
  claude: {
    provider: 'claudeAgent',
    instanceId: 'claudeAgent',
    model: 'claude-opus-5-5',
    options: { effort: 'high' },
  },
  codex: {
    provider: 'codex',
    instanceId: 'codex',
    model: 'gpt-6.2-astra',
    options: { reasoningEffort: 'medium' },
  },
  opencode: { provider: 'opencode', instanceId: 'opencode', model: 'cedar/pro' },
  pi: { provider: 'pi', instanceId: 'pi', model: 'pi-1' },
} satisfies Record<string, ModelSelection>

/**
 * Builds everything relative to `now`, so that the ages of the chats stay the same whenever the
 * demo starts. The projects come first, because each chat takes its project id and working folder
 * from one of them. The sidebar at the end refers to chats only by id, so renaming a chat here
 * means renaming it there too; the compiler doesn't notice a mismatch.
 */
export function createSampleWorkspace(now: number): SampleWorkspace {
  // Returns milliseconds since the epoch. Chat builders take this number as it is, whereas project
  // dates and `archivedAt` need it converted to an ISO string.
  const ago = (minutes: number) => now - minutes * MINUTE
  // `more` is spread last, so it can replace any default above it. That is how Logbook gets an
  // older `updatedAt` and Home gets the kind `chat`. Projects are created 90 days ago, before the
  // oldest chat below, which starts 40 days ago.
  const project = (
    id: string,
    title: string,
    folder: string,
    more: Partial<DesktopProject>,
  ): DesktopProject => ({
    id,
    title,
    workspaceRoot: folder,
    kind: 'project',
    isPinned: false,
    createdAt: new Date(ago(90 * DAY)).toISOString(),
    updatedAt: new Date(ago(12)).toISOString(),
    ...more,
  })
  const lighthouse = project('project-lighthouse', 'Lighthouse', `${DEMO_HOME_FOLDER}/lighthouse`, {
    defaultModelSelection: models.claude,
  })
  // Three days is also the age of this project's latest chat, `thread-tables`. With the default of
  // 12 minutes, the project would look newer than its content.
  const logbook = project('project-logbook', 'Logbook', `${DEMO_HOME_FOLDER}/logbook`, {
    updatedAt: new Date(ago(3 * DAY)).toISOString(),
  })
  // Its root is the home folder itself, which contains the folders of the two projects above.
  const home = project('project-home', 'Home', DEMO_HOME_FOLDER, { kind: 'chat' })

  // Returns a builder and not a thread, so each use has to end in `buildThread` or be handed to a
  // function that takes the builder, as `buildShowcaseChat` does. The id gets the prefix
  // `thread-`: `chat('try', …)` becomes `thread-try`, the form that the sidebar needs. Chats
  // belong to Lighthouse unless another project is passed.
  const chat = (
    id: string,
    title: string,
    model: ModelSelection,
    minutes: number,
    chatProject = lighthouse,
  ) =>
    new ChatHistoryBuilder({
      id: `thread-${id}`,
      projectId: chatProject.id,
      title,
      cwd: chatProject.workspaceRoot,
      model,
      at: ago(minutes),
    })

  // Within a chat, the order of the calls is the order of the story: a tool call stands between
  // the message that asks for it and the reply that uses its result. The failed and the stopped
  // chat call `endTurn` themselves, to end as `error` and `interrupted`. The archived chat starts
  // 40 days ago and is archived 30 days ago, so its dates stay in order.
  const threads: Thread[] = [
    chat('welcome', 'Why does the lamp flicker?', models.claude, 20)
      .addUserMessage('The lamp flickers after sunset. Can you find out why?')
      .addReasoning('**Looking at the dimmer**\n\nTwo clocks may disagree.')
      .addToolCalls(
        { do: 'read', path: 'src/lamp.ts', content: 'export const dusk = 40\n' },
        {
          do: 'search',
          pattern: 'getUTCHours',
          in: 'src',
          found: ['src/dimmer.ts:8: const hour = now.getUTCHours()'],
        },
      )
      .addReply(
        'The dimmer reads the clock in UTC and the sunset table is in local time. Let me put that right.',
      )
      .addToolCalls(
        {
          do: 'edit',
          path: 'src/dimmer.ts',
          before: 'const hour = now.getUTCHours()\nconst dark = hour > 18\n',
          after: 'const hour = almanac.localHour(now)\nconst dark = hour > almanac.sunset(now)\n',
        },
        { do: 'run', command: 'npm test', about: 'Run the tests', output: 'ℹ tests 14\nℹ pass 14' },
      )
      .addThreadActivity('context-window.updated', 'Context window', {
        inputTokens: 8200,
        cachedInputTokens: 31_400,
        outputTokens: 940,
        usedTokens: 41_000,
        maxTokens: 200_000,
      })
      .addReply(
        'The dimmer read the clock in UTC and the sunset table in local time, so for an hour both rules applied. It now reads both in **local time**; the change is in `src/dimmer.ts`.',
      )
      .buildThread({ branch: 'main' }),
    chat('tests', 'Tests for the tide table', models.codex, 95)
      .addUserMessage('Please cover the tide table with tests.')
      .addToolCalls(
        { do: 'run', command: 'ls test', output: 'tides.test.ts' },
        { do: 'read', path: 'src/tides.ts', content: 'export function tidesOf(day: string)' },
        { do: 'edit', path: 'test/tides.test.ts', before: '', after: "test('two tides a day', () => {})\n" },
        { do: 'run', command: 'npm test', output: 'ℹ tests 14\nℹ pass 14' },
      )
      .addReply('Done: 14 cases, two of them for the days when the clocks change.')
      .buildThread({
        branch: 'quiet-nights',
        lastKnownPr: pullRequest('lighthouse', 41, 'Tests for the tide table', 'open'),
      }),
    chat('everything', 'Everything a reply can contain', models.opencode, 180)
      .addUserMessage('Show me everything you can write.')
      .addReply(replyWithEveryMarkdownBlock)
      .buildThread(),
    buildShowcaseChat(chat('night', 'One night with everything that can happen', models.claude, 320)),
    chat('failed', 'The fog horn stays silent', models.pi, 410)
      .addUserMessage('Why is the fog horn silent?')
      .addToolCalls(
        { do: 'run', command: 'node scripts/horn.js', output: 'Segmentation fault', exitCode: 139 },
        { do: 'fetch', url: 'https://www.example.com/horns', content: 'Horns need air.' },
      )
      .addReply('The horn script crashed. Let me take a look')
      .addThreadActivity('runtime.error', 'The agent ended', {
        message: 'The agent process ended unexpectedly (exit code 139).',
      })
      .endTurn('error', 'The agent process ended unexpectedly (exit code 139).')
      .buildThread({ lastKnownPr: pullRequest('lighthouse', 38, 'A louder fog horn', 'closed') }),
    chat('stopped', 'Paint the tower', models.codex, 600)
      .addUserMessage('What colours has the tower been since 1900?')
      .addToolCalls({ do: 'look up', query: 'lighthouse colours since 1900', found: '' })
      .endTurn('interrupted')
      .buildThread(),
    createLongChat(200, {
      id: 'thread-nights',
      projectId: logbook.id,
      title: 'Two hundred nights',
      cwd: logbook.workspaceRoot,
      model: models.claude,
      at: ago(8 * DAY),
    }),
    chat('tables', 'Read the logs of 1911', models.codex, 3 * DAY, logbook)
      .addUserMessage('Make a table of the logs of 1911.')
      .addToolCalls({
        do: 'use',
        server: 'archive',
        tool: 'read_page',
        input: { year: 1911, page: 4 },
        output: 'Wind NW, 6.',
      })
      .addReply('| Month | Wind |\n| --- | --- |\n| January | NW 6 |\n| February | W 4 |')
      .buildThread({
        branch: 'main',
        lastKnownPr: pullRequest('logbook', 7, 'The logs of 1911 as a table', 'merged'),
      }),
    chat('try', 'What to try here', models.claude, 15)
      .addUserMessage('What can I try here?')
      .addReply(listScriptedRepliesAsMarkdown())
      .buildThread(),
    chat('eggs', 'Three eggs and an onion', models.claude, 50, home)
      .addUserMessage('What can I cook with three eggs and an onion?')
      .addReply(
        'An omelette: fry the onion slowly, beat the eggs with a spoon of water, and fold while it is still soft.',
      )
      .buildThread(),
    chat('old', 'An old idea', models.claude, 40 * DAY)
      .addUserMessage('Could the lamp play music?')
      .addReply('It could, but the ferry would object.')
      .buildThread({ archivedAt: new Date(ago(30 * DAY)).toISOString() }),
  ]
  // Both functions get the same `now`, so the ages of their chats fit those above. Their projects
  // and threads are appended after the ones from this module.
  const projectAgentSamples = [createSampleTarnbotProjectsAndChats(now), createSampleHubProjectsAndChats(now)]
  // The chat in `running` is deliberately absent from `threads`: it has no messages yet, and its
  // first text travels beside it. In `sidebar`, `sortOrder` counts separately for each
  // destination, so the pinned chats have 0 to 2 and the chat in the section starts at 0 again.
  // The section's key ends in `nights`, which is the `sectionId` of the chat in it. Chats without
  // an entry here have no explicit place.
  return {
    projects: [lighthouse, logbook, home, ...projectAgentSamples.flatMap(each => each.projects)],
    threads: [...threads, ...projectAgentSamples.flatMap(each => each.threads)],
    sidebar: [
      { itemType: 'section', key: 'section:nights', destination: 'default', sectionId: null, sortOrder: 0 },
      sidebarItem('thread-try', 'pinned', null, 0),
      sidebarItem('thread-welcome', 'pinned', null, 1),
      sidebarItem('thread-eggs', 'pinned', null, 2),
      sidebarItem('thread-nights', 'section', 'nights', 0),
    ],
    running: [
      {
        thread: chat('deploy', 'Deploy the new lamp', models.claude, 3).buildThread(),
        text: 'Please deploy the new lamp to the harbour.',
      },
    ],
  }
}

/**
 * The repository name appears only in the URL; the other arguments are stored as they are. `state`
 * is a plain string here, so a misspelled state isn't noticed in the calls above.
 */
function pullRequest(
  repository: string,
  number: number,
  title: string,
  state: string,
): Thread['lastKnownPr'] {
  // For `lighthouse` and 41, the path is `/lighthouse/pull/41`.
  const url = `https://example.com/${repository}/pull/${number}`
  return { number, title, url, state, mergeQueued: false }
}

/**
 * `sectionId` is null for pinned chats and names the section for chats with the destination
 * `section`. Nothing here checks that the two arguments agree.
 */
function sidebarItem(
  threadId: string,
  destination: SidebarOrderItem['destination'],
  sectionId: string | null,
  sortOrder: number,
): SidebarOrderItem {
  // The item type is part of the key, so a chat and a section can't collide. As thread ids have a
  // prefix of their own, the key of `thread-try` is `thread:thread-try`.
  return { itemType: 'thread', key: `thread:${threadId}`, destination, sectionId, sortOrder }
}
