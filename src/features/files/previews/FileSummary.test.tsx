// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { ConnectionContext, type ConnectionValue } from '@/features/connection/useConnection'
import { FileSummary } from './FileSummary'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
/**
 * Answers every command alike, so the file counts as missing in both cases.
 */
const command = async () => ({ missing: true })
const connection = { deviceKey: 'phone', connected: true, command } as unknown as ConnectionValue

// The first case has a note, which must win over the general sentence. The second has null, so the
// summary has to fall back to that sentence.
test.each([
  ['poster.png', 'image', "Couldn't load this image"],
  ['stage.zip', 'archive', null],
] as const)(
  'explains the problem with %s if the file is missing on the computer',
  async (name, kind, note) => {
    const host = document.createElement('div')
    const root = createRoot(host)
    await act(async () =>
      root.render(
        <ConnectionContext value={{ subscribe: () => () => {}, value: () => connection }}>
          <FileSummary file={{ id: name, name, ref: { path: name } }} kind={kind} note={note} />
        </ConnectionContext>,
      ),
    )
    // A string only has to occur somewhere in the text. The pattern ends in `$`, so it also proves
    // that nothing follows the sentence: the button and its explanation are hidden for a missing
    // file.
    expect(host.textContent).toMatch(note ?? /can't send this kind of file to the phone.$/)
    // The general sentence may appear only where there is no note.
    expect(host.textContent?.includes('this kind of file')).toBe(note === null)
    await act(async () => root.unmount())
  },
)
