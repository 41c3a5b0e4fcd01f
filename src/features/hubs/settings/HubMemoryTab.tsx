// Settings tab to edit the documents that the coordinator reads before it works: instructions, notes and memory.
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { useMissingContentReason } from '@/features/connection/useConnectionLine'
import { EditableTextStore, hasConflict } from '@/features/sessions/editableTextStore'
import { createTextDraftStore } from '@/features/sessions/formDrafts'
import { useT } from '@/i18n'
import { Segments } from '@/ui/choices/Segments'
import { reportFailure, tell } from '@/ui/dialogs/dialogQueue'
import { DeferredChangeFormField } from '@/ui/forms/FormField'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { space, useColors } from '@/ui/theme/theme'

/** The labels are file names, so they aren't translated. */
const DOCUMENTS = [
  { value: 'instructions.md', label: 'instructions.md' },
  { value: 'notes.md', label: 'notes.md' },
  { value: 'memory/MEMORY.md', label: 'MEMORY.md' },
] as const
/**
 * A union of the `value`s, such as `'memory/MEMORY.md'`, not of the labels. It depends on `as
 * const`: without that, the type would widen to `string` and accept any path. The same value is
 * sent to the computer as `logicalPath`.
 */
export type HubMemoryDocumentPath = (typeof DOCUMENTS)[number]['value']

/**
 * The parent owns `path`. Choosing a segment calls `onPathChange`, and the editor changes when the
 * new path comes back as a prop.
 */
interface HubMemoryTabProps {
  hubId: string
  path: HubMemoryDocumentPath
  onPathChange: (path: HubMemoryDocumentPath) => void
  onUpdated: () => Promise<void>
}

/**
 * `key={path}` makes React drop the old editor and mount a new one when the path changes. The new
 * one starts with its own store, its own read and its own choice of visible side. Without the key,
 * state such as `showsOwn` would carry over to the next document.
 */
export function HubMemoryTab({ hubId, path, onPathChange, onUpdated }: HubMemoryTabProps) {
  return (
    <>
      <Segments options={DOCUMENTS} value={path} onChange={onPathChange} fitToLabels silent />
      <DocumentEditor key={path} hubId={hubId} path={path} onUpdated={onUpdated} />
    </>
  )
}

/** Each document has its own editor, so that a late response can't end up in another document. */
function DocumentEditor({ hubId, path, onUpdated }: Omit<HubMemoryTabProps, 'onPathChange'>) {
  const t = useT()
  const colors = useColors()
  const { connected } = useConnection()
  const document = useEditableDocument(hubId, path)
  // Rerenders the editor when the store reports a change. Both functions are passed without their
  // object, so they must work without `this`, and `snapshot` must return the same object until
  // something changes, or React would keep rendering.
  const state = useSyncExternalStore(document.subscribe, document.snapshot, document.snapshot)
  const { savedVersion, userVersion, failure, isSaving } = state
  // Reads on mount if there is a connection, and again whenever the connection comes back. While
  // offline nothing is requested, and the effect waits for `connected` to change.
  useEffect(() => {
    if (connected) void document.read()
  }, [document, connected])
  // The first argument looks at the saved version alone. Text of the user doesn't count as loaded
  // content, so a reason can appear below a field that shows that text.
  const error = useMissingContentReason(savedVersion !== null, failure)
  const save = async () => {
    try {
      await document.save()
      haptics.success()
      await onUpdated()
    } catch (failure) {
      const title = t('Couldn’t save document')
      // Asks the store again instead of using `state`, which belongs to the render in which saving
      // began. A conflict that is discovered by this very save would be missing there, and the
      // user would see a general failure instead of the explanation.
      if (hasConflict(document.snapshot()))
        tell(title, t('This text has changed on your computer. Saving yours will overwrite those changes.'))
      else reportFailure(title, failure)
    }
  }
  // Has an effect just during a conflict. Without one, `isOwnVisible` is true whatever this holds,
  // so the field can't get stuck in the read-only view of the computer's text.
  const [showsOwn, setShowsOwn] = useState(true)
  const isConflicting = hasConflict(state)
  const isOwnVisible = !isConflicting || showsOwn
  // Show the user's own text even if the computer is offline, so that it can be read and edited.
  const visibleVersion = isOwnVisible ? (userVersion ?? savedVersion) : savedVersion
  // During a conflict the user can switch between both texts, and just their own is editable. The
  // field has a different `key` for each side, so that switching mounts a fresh field instead of
  // reusing one that holds the other text. “Not saved yet” is decided by object identity with
  // `userVersion`, not by comparing texts. The buttons for saving or taking over a text need a
  // saved version and no error.
  return (
    <>
      {savedVersion && isConflicting && (
        <View style={styles.choice}>
          <AppText variant="secondary" tone="inkSecondary" style={CENTERED_TEXT}>
            {t('This text has changed on your computer. Saving yours will overwrite those changes.')}
          </AppText>
          <Segments
            options={[
              { value: 'own', label: t('My text') },
              { value: 'computer', label: t('On your computer') },
            ]}
            value={isOwnVisible ? 'own' : 'computer'}
            onChange={side => setShowsOwn(side === 'own')}
          />
        </View>
      )}
      {visibleVersion ? (
        <DeferredChangeFormField
          key={isOwnVisible ? 'own' : 'computer'}
          label={path}
          title={visibleVersion === userVersion ? t('Not saved yet') : t('Saved')}
          value={visibleVersion.text}
          onChangeText={text => document.setText(text)}
          editable={isOwnVisible}
          placeholder={t('Write project instructions or notes in Markdown…')}
          lines={10}
          prose
        />
      ) : (
        !error && <ActivityIndicator color={colors.muted} style={styles.waiting} />
      )}
      {error ? (
        <View style={styles.failure}>
          <AppText variant="secondary" tone="inkSecondary" style={CENTERED_TEXT}>
            {error}
          </AppText>
          {connected && <PillButton label={t('Try again')} onPress={() => void document.read()} />}
        </View>
      ) : (
        savedVersion &&
        (isOwnVisible ? (
          <PillButton
            tall
            variant="strong"
            label={t('Save document')}
            busy={isSaving}
            onPress={() => void save()}
          />
        ) : (
          <PillButton tall label={t('Use this text')} onPress={() => document.resolveConflict(false)} />
        ))
      )}
    </>
  )
}

/**
 * Creates one store for each combination of hub, path and `command`, and keeps it across renders.
 * A store created on every render would lose its state and make the effect above read again each
 * time.
 */
function useEditableDocument(hubId: string, logicalPath: string): EditableTextStore {
  const { command } = useConnection()
  return useMemo(
    () =>
      new EditableTextStore({
        // The store works with a string hash, while the computer counts revisions. Revision 7
        // becomes `'7'` here and is turned back into the number 7 in `write`.
        async read() {
          const { content, revision } = await command('projectHubs.readDocument', { hubId, logicalPath })
          return { text: content, hash: String(revision) }
        },
        // Sends the revision on which the text is based along with it, and returns the revision
        // that results from the write, in the same string form as `read`.
        async write({ text: content, hash }) {
          const document = { logicalPath, content, revision: Number(hash) }
          return String((await command('projectHubs.writeDocument', { hubId, ...document })).revision)
        },
        draft: createTextDraftStore(hubId, logicalPath),
      }),
    [command, hubId, logicalPath],
  )
}

const styles = StyleSheet.create({
  waiting: { minHeight: 160 },
  choice: { gap: space.md },
  failure: { alignItems: 'center', gap: space.lg, paddingVertical: space.lg },
})
