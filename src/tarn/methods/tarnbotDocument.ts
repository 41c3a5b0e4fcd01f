// Notes and files that a Tarnbot keeps, as a page to read.
import { t } from '@/i18n'
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { TarnRpcError } from '../link/failures'
import { id, or, record, text } from '../shapes/shapes'

export interface TarnbotDocument {
  title: string
  kind: 'markdown'
  body: string
}

const note = record({ content: or(text, '') })
const library = record({ root: id })
const file = record({ contents: or(text, '') })

export const tarnbotDocumentModule = {
  methods: {
    /** The id names a note ("doc:") or a file of the library ("lib:"), the Tarnbot's project, and the path there. */
    async 'tarnbot.document'(
      computer: Computer,
      { documentId }: { documentId: string },
    ): Promise<TarnbotDocument> {
      const [, form, projectId = '', path = ''] = /^(doc|lib):([^:]+):(.+)$/s.exec(documentId) ?? []
      if (!form) throw new TarnRpcError(t('This document can’t be opened on the phone.'))
      const title = path.slice(path.lastIndexOf('/') + 1)
      if (form === 'doc') {
        const question = { projectId, logicalPath: path }
        const { content } = await computer.ask('projectAgent.readDocument', question, note)
        return { title, kind: 'markdown', body: content }
      }
      const { root } = await computer.ask('projectAgent.library.list', { projectId }, library)
      const question = { cwd: root, relativePath: path }
      const { contents } = await computer.ask('projects.readFile', question, file)
      const isReadable = /\.(?:md|markdown|txt)$/i.test(title)
      return { title, kind: 'markdown', body: isReadable ? contents : fenced(contents) }
    },
  },
} satisfies FeatureModule

/** A fence longer than any in the text. */
function fenced(text: string): string {
  const longest = (text.match(/`{3,}/g) ?? []).reduce((most, run) => Math.max(most, run.length), 2)
  const fence = '`'.repeat(longest + 1)
  return `${fence}\n${text}\n${fence}`
}
