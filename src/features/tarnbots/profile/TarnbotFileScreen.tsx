// Text editor for a Tarnbot's "soul", which defines its identity, and for the user's notes for it.
import { Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { use, useEffect, useState, useSyncExternalStore } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useConnection } from '@/features/connection/useConnection'
import { useMissingContentReason, useOffline } from '@/features/connection/useConnectionLine'
import { useCachedQuery } from '@/features/connection/useRemote'
import { EditableTextStore, hasConflict } from '@/features/sessions/editableTextStore'
import { createTextDraftStore } from '@/features/sessions/formDrafts'
import { showConflict } from '@/features/sessions/textConflicts'
import { type TextKey, t as translateNow, useT } from '@/i18n'
import { detailedFailure } from '@/i18n/failures/detailedFailureText'
import type { TarnbotFileKind } from '@/tarn/methods/tarnbotFileMethods'
import { failureDialogTitle, tell } from '@/ui/dialogs/dialogQueue'
import { CircleButton } from '@/ui/glass/CircleButton'
import { KeyboardAvoid } from '@/ui/keyboard/KeyboardAvoid'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { guardNavigation } from '@/ui/navigation/navigateIfStillOnPage'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput } from '@/ui/text/AppTextInput'
import { MONO_FONT } from '@/ui/text/fonts'
import { space, typography, useColors } from '@/ui/theme/theme'

/**
 * Loads one text of a Tarnbot into an editor and writes the changes back to the computer. The
 * route parameters choose the text, and an EditableTextStore in FileEditor holds the computer's
 * version, the user's unsaved version and the last failure; the component only renders its
 * snapshot. The first read waits for a connection, typing goes into the store, and saving happens
 * through the check button or when the page unmounts. Both ways of saving first look for a
 * conflict, because a text that changed on both sides needs a choice by the user.
 */
interface FileTexts {
  title: TextKey
  placeholder?: TextKey
}

/**
 * Built with TarnbotFileKind keys so that a misspelled kind doesn't compile, but typed with string
 * keys because the lookup uses the raw route parameter. A value without an entry falls back to
 * OTHER_FILE_TEXTS, which has no placeholder.
 */
const TEXTS_BY_FILE: ReadonlyMap<string, FileTexts> = new Map<TarnbotFileKind, FileTexts>([
  ['soul', { title: 'Soul', placeholder: 'Who it is, and what it should always keep in mind' }],
  ['memory', { title: 'Notes for it', placeholder: 'What you want it to know' }],
])
const OTHER_FILE_TEXTS: FileTexts = { title: 'File' }

export function TarnbotFileScreen() {
  const { tarnbotId = '', file = '' } = useRouteParams<{ tarnbotId?: string; file?: string }>()
  // The key changes with either parameter, so another Tarnbot or file mounts a new editor. Without
  // it, the store created in useState would go on reading and writing the previous file.
  return <FileEditor key={`${tarnbotId}\n${file}`} tarnbotId={tarnbotId} file={file} />
}

function FileEditor({ tarnbotId, file }: { tarnbotId: string; file: string }) {
  const t = useT()
  const { muted, ink } = useColors()
  const offline = useOffline()
  const headerHeight = use(HeaderHeightContext) ?? 0
  const { title, placeholder } = TEXTS_BY_FILE.get(file) ?? OTHER_FILE_TEXTS
  const { command, connected } = useConnection()
  const fileParams = { tarnbotId, file: file as TarnbotFileKind }
  // The text is also saved when the user leaves this page. Pass it to the previous page, which has already loaded the
  // old text by then.
  const { set: updateCachedFile } = useCachedQuery('tarnbot.file', fileParams)
  // The initializer runs once per mount, so a single store keeps the unsaved text across renders.
  // Its callbacks hold the fileParams of the first render, which stay right because the key
  // remounts the editor for another file.
  const [editableText] = useState(
    () =>
      new EditableTextStore({
        read: () => command('tarnbot.file', fileParams),
        // Sends the hash of the version the edit started from along with the text, and returns the
        // hash of the new version to the store. The cache is updated after the await, so a failed
        // save leaves the cached text as it was.
        write: async ({ text, hash: expectedHash }) => {
          const { hash } = await command('tarnbot.saveFile', { ...fileParams, text, expectedHash })
          updateCachedFile({ text, hash })
          return hash
        },
        draft: createTextDraftStore(tarnbotId, file),
      }),
  )
  // Text that couldn't be saved last time is shown immediately. It can be edited once the computer's version has
  // loaded.
  const state = useSyncExternalStore(editableText.subscribe, editableText.snapshot, editableText.snapshot)
  // Only the first snapshot counts here: a user version that exists at mount is left over from an
  // earlier visit. Typing later doesn't turn the notice on.
  const [showsUnsavedNotice, setShowsUnsavedNotice] = useState(state.userVersion !== null)
  // Hide the notice about old unsaved text once that text was saved or discarded.
  if (showsUnsavedNotice && state.userVersion === null) setShowsUnsavedNotice(false)
  const isLoaded = state.savedVersion !== null
  // The user's version wins over the computer's. An empty file gives '' and opens the editor; only
  // null, when neither version exists, shows the spinner or the error.
  const text = (state.userVersion ?? state.savedVersion)?.text ?? null
  const error = useMissingContentReason(text !== null, state.failure)

  // Runs again when the connection comes up, so a page opened offline loads later. Once a version
  // has loaded, reconnecting doesn't read again.
  useEffect(() => {
    if (connected && !isLoaded) void editableText.read()
  }, [editableText, isLoaded, connected])
  // Covers a leftover draft that turns out to conflict with the version just loaded. It depends on
  // isLoaded and not on the text, so typing doesn't open the dialog again.
  useEffect(() => {
    if (isLoaded && hasConflict(editableText.snapshot())) showTextConflict(editableText)
  }, [editableText, isLoaded])
  // Only the cleanup does work. It asks the store for its snapshot at that moment, since the state
  // variable would be the one from the render in which the effect ran.
  useEffect(
    () => () => {
      // If the text has also changed on the computer, don't overwrite it before the user has chosen a version.
      if (hasConflict(editableText.snapshot())) return
      editableText.save().catch(failure => {
        // The title goes into the middle of a sentence, hence the lower case: "Soul" gives
        // "Couldn’t save soul" in English.
        const errorTitle = translateNow('Couldn’t save {title}', { title: translateNow(title).toLowerCase() })
        tell(failureDialogTitle(failure, errorTitle), detailedFailure(failure))
      })
    },
    [editableText, title],
  )

  const save = async () => {
    // Must be taken before the first await, so that a slow save doesn't close another page the
    // user has opened meanwhile.
    const ifStillHere = guardNavigation()
    if (hasConflict(editableText.snapshot())) return showTextConflict(editableText)
    try {
      await editableText.save()
    } catch (failure) {
      // A conflict may become known only through the failed save, so check again before treating
      // the failure as an ordinary one.
      if (hasConflict(editableText.snapshot())) return showTextConflict(editableText)
      return tell(failureDialogTitle(failure, t('Couldn’t save')), detailedFailure(failure))
    }
    ifStillHere(leaveScreen)
  }
  // Without a user version there is nothing to save, so the check button is left out.
  const canSave = isLoaded && !offline && state.userVersion !== null
  return (
    <>
      <Stack.Screen
        options={{
          title: t(title),
          ...androidBackHeader(
            t(title),
            canSave ? <CircleButton icon="check" label={t('Save')} onPress={() => void save()} /> : null,
          ),
        }}
      />
      {text === null ? (
        <View style={{ paddingTop: headerHeight + space.xxl, paddingHorizontal: space.xxl }}>
          {error ? (
            <MissingContentNotice reason={error} onRetry={() => editableText.read()} />
          ) : (
            <ActivityIndicator color={muted} />
          )}
        </View>
      ) : (
        <KeyboardAvoid behavior="padding" style={{ flex: 1 }}>
          {showsUnsavedNotice && (
            <View style={{ paddingTop: headerHeight + space.lg, paddingHorizontal: space.xxl }}>
              <AppText variant="secondary" tone="inkSecondary">
                {t('Your last changes were not saved')}
              </AppText>
            </View>
          )}
          <AppTextInput
            multiline
            value={text}
            onChangeText={typed => editableText.setText(typed)}
            editable={isLoaded && !offline}
            accessibilityLabel={t(title)}
            placeholder={placeholder && t(placeholder)}
            autoCorrect={false}
            autoCapitalize="sentences"
            textAlignVertical="top"
            style={{
              flex: 1,
              ...typography.secondary,
              fontFamily: MONO_FONT,
              color: ink,
              opacity: offline ? 0.4 : 1,
              paddingTop: (showsUnsavedNotice ? 0 : headerHeight) + space.lg,
              paddingHorizontal: space.xxl,
              paddingBottom: space.xxl,
              outlineWidth: 0,
            }}
          />
        </KeyboardAvoid>
      )}
    </>
  )
}

const showTextConflict = (editableText: EditableTextStore) =>
  showConflict({
    title: translateNow('Your last changes were not saved'),
    // True keeps the user's text, false takes the computer's.
    onUseOwn: () => editableText.resolveConflict(true),
    onUseTheirs: () => editableText.resolveConflict(false),
  })
