// Scripts that create and edit pages in the user's space.
import {
  type PageBlockEdit,
  pageMarkdown,
  type SpacePageContent,
  type StoredSpacePage,
} from '../../workspace/spacePageStore.ts'
import type { AgentTurn } from '../agentTurn.ts'
import type { ScriptedReply } from '../scriptedReply.ts'

/**
 * Serves two purposes: it extracts the page id in run, and it is the appMessagePattern of the
 * editing script. A change to it affects both.
 */
const PAGE_REFERENCE = /\(page:([\w-]+)\)/

/** Adds the user's request to the page as a new paragraph, slide or row. Returns null for other kinds of pages. */
function editContent(
  { page, held: pageContent }: StoredSpacePage,
  request: string,
): Partial<SpacePageContent> | null {
  const sentence = request.charAt(0).toUpperCase() + request.slice(1)
  // Trailing white space is removed first, so exactly one blank line separates the old text from
  // the new paragraph, however the page ended.
  if (page.kind === 'page') return { content: `${pageMarkdown(pageContent).trimEnd()}\n\n${sentence}` }
  // A page without data yields null here and ends as a null result, while malformed JSON throws.
  const data = JSON.parse(pageContent.data ?? 'null')
  if (page.kind === 'slides' && Array.isArray(data?.slides))
    return { data: JSON.stringify({ ...data, slides: [...data.slides, { title: sentence }] }) }
  const [sheet] = page.kind === 'sheet' ? (data?.sheets ?? []) : []
  if (!sheet) return null
  // Counts from the highest row number and not from the number of cells, since a row can hold
  // several cells. Cells in rows 0, 0 and 3 put the new one in row 4; an empty sheet starts at row
  // 0.
  const row = Math.max(-1, ...sheet.cells.map(({ r }: { r: number }) => r)) + 1
  sheet.cells.push({ r: row, c: 0, v: sentence })
  return { data: JSON.stringify(data) }
}

/**
 * Only records a tool call in the turn. The scripts change the space themselves, through direct
 * calls on it.
 */
async function simulateSpaceTool(
  turn: AgentTurn,
  tool: string,
  input: Record<string, unknown>,
  output: string,
) {
  await turn.simulateToolCall({ do: 'use', server: 'tarn', tool, input, output }, 700)
}

export const scriptedRepliesThatEditPages: readonly ScriptedReply[] = [
  {
    triggers: ['write a page', 'new page', '写一个文档', '新建文档'],
    description: 'creates a page in your space',
    async run(turn) {
      const title = 'Storm checklist'
      const content = stormChecklist
      // The page must exist before the tool call is recorded, because the call's output contains
      // the new page's id.
      const { page } = turn.dependencies.workspace.space.createPage(
        { title, content, sourceThreadId: turn.thread.id },
        'agent',
      )
      await simulateSpaceTool(turn, 'create_page', { title }, `Created ${page.id}`)
      await turn.streamMessage(
        `**${title}** is in your space now. Tell me what to change, here or on the page.`,
      )
    },
  },
  {
    triggers: ['page:'],
    appMessagePattern: PAGE_REFERENCE,
    description:
      'edits a page when you use “Ask Tarn to edit” there; if you write “suggest”, it only proposes the edit',
    async run(turn) {
      const { space } = turn.dependencies.workspace
      const { text } = turn.prompt
      const id = PAGE_REFERENCE.exec(text)?.[1] ?? ''
      // Deleted pages and mistyped ids both end up here as undefined, and the script stops before
      // it records any tool call.
      const storedPage = space.currentState.pages.find(({ page }) => page.id === id)
      if (!storedPage) {
        await turn.streamMessage('I can’t find that page. Was it deleted?')
        return
      }
      const { page } = storedPage
      await simulateSpaceTool(
        turn,
        'read_page',
        { pageId: id },
        pageMarkdown(storedPage.held) || 'A page with data.',
      )
      // 7 is the length of "(page:" and ")".
      const request = text.slice(text.indexOf(`(page:${id})`) + id.length + 7).trim()
      if (!request) {
        await turn.streamMessage(`What should I do with **${page.title}**?`)
        return
      }
      // The word boundary applies only to the English word. Chinese characters don't count as word
      // characters for \b, so 建议 is matched anywhere. Slides and sheets skip this branch, and a
      // request to suggest something edits them directly.
      if (page.kind === 'page' && /\bsuggest|建议/i.test(request)) {
        // Drops everything through the first "suggest" or 建议, the rest of an English word such as
        // "suggestion", and the punctuation after it. "Please suggest: add a map" leaves "add a
        // map", and 建议加一行 leaves 加一行. The s flag lets the dot cross line breaks, and \p needs the
        // u flag.
        const markdown = request.replace(/^.*?(?:suggest\p{L}*|建议)[^\p{L}\p{N}]*/isu, '')
        // A request that consists only of the word "suggest" leaves nothing, and would otherwise
        // become an empty draft.
        if (!markdown) {
          await turn.streamMessage(`What should I suggest for **${page.title}**?`)
          return
        }
        const ops: PageBlockEdit[] = [{ kind: 'insert', markdown }]
        const draft = {
          id: `draft-${turn.id}`,
          status: 'open' as const,
          createdAt: turn.dependencies.workspace.currentIsoTime(),
          ops,
        }
        // The callback receives the current page, so drafts added during the earlier tool call are
        // kept.
        space.updatePage(id, currentPage => ({ ...currentPage, drafts: [...currentPage.drafts, draft] }))
        await simulateSpaceTool(turn, 'suggest_edit', { pageId: id, ops }, 'Suggested')
        await turn.streamMessage(
          `I added a suggestion to **${page.title}**. You can accept or discard it there.`,
        )
        return
      }
      // Fetches the page anew, since storedPage dates from before an awaited tool call and may be
      // out of date.
      const editedContent = editContent(space.getPage(id), request)
      if (!editedContent) {
        await turn.streamMessage(`**${page.title}** can only be edited on the computer for now.`)
        return
      }
      // Only content or data is passed, whichever editContent changed. Nothing is written when it
      // returned null, because the script has already ended.
      space.addPageRevision(id, { author: 'agent', operation: 'update', held: editedContent })
      await simulateSpaceTool(turn, 'update_page', { pageId: id }, 'Updated')
      await turn.streamMessage(`Done. I’ve updated **${page.title}**.`)
    },
  },
]

/**
 * The scripts above can refer to this constant because they read it only when they run, after the
 * module has loaded.
 */
const stormChecklist = `Before a storm, in this order:

- [ ] Bring the flag in
- [ ] Close the shutters on the sea side
- [ ] Fill the lamp's reserve battery
- [ ] Tell the harbour master who stays in the tower

Afterwards, record any damage in the night log.`
