// The editor for what a Tarnbot is, and for what the user wants it to know.
import { Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { use, useEffect, useState, useSyncExternalStore } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { Missing } from '@/features/connection/Missing'
import { useConnection } from '@/features/connection/useConnection'
import { useOffline, useWhyMissing } from '@/features/connection/useConnectionLine'
import { useQuestion } from '@/features/connection/useRemote'
import { EditedText, isOvertaken } from '@/features/sessions/editedText'
import { keptVersion } from '@/features/sessions/keptForms'
import { offerOvertaken } from '@/features/sessions/overtaken'
import { t as now, type TextKey, useT } from '@/i18n'
import { saidFailure } from '@/i18n/failures/saidFailure'
import type { TarnbotFile } from '@/tarn/methods/tarnbotFiles'
import { tell, titleAfter } from '@/ui/dialogs/dialogQueue'
import { CircleButton } from '@/ui/glass/CircleButton'
import { KeyboardAvoid } from '@/ui/keyboard/KeyboardAvoid'
import { fromHere } from '@/ui/navigation/fromHere'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput } from '@/ui/text/AppTextInput'
import { MONO_FONT } from '@/ui/text/fonts'
import { space, typography, useColors } from '@/ui/theme/theme'

interface FileWords {
  title: TextKey
  placeholder?: TextKey
}

const WORDS: ReadonlyMap<string, FileWords> = new Map<TarnbotFile, FileWords>([
  ['soul', { title: 'Soul', placeholder: 'Who it is, and what it should always keep in mind' }],
  ['memory', { title: 'Notes for it', placeholder: 'What you want it to know' }],
])
const OTHER: FileWords = { title: 'File' }

export function TarnbotFileScreen() {
  const { tarnbotId = '', file = '' } = useAddressParams<{ tarnbotId?: string; file?: string }>()
  return <FileEditor key={`${tarnbotId}\n${file}`} tarnbotId={tarnbotId} file={file} />
}

function FileEditor({ tarnbotId, file }: { tarnbotId: string; file: string }) {
  const t = useT()
  const { muted, ink } = useColors()
  const offline = useOffline()
  const headerHeight = use(HeaderHeightContext) ?? 0
  const { title, placeholder } = WORDS.get(file) ?? OTHER
  const { command, connected } = useConnection()
  const place = { tarnbotId, file: file as TarnbotFile }
  // Whoever goes back saves on the way: the page below has read the old text by then.
  const { set: showSaved } = useQuestion('tarnbot.file', place)
  const [edit] = useState(
    () =>
      new EditedText({
        read: () => command('tarnbot.file', place),
        write: async ({ text, hash: expectedHash }) => {
          const { hash } = await command('tarnbot.saveFile', { ...place, text, expectedHash })
          showSaved({ text, hash })
          return hash
        },
        unsaved: keptVersion(tarnbotId, file),
      }),
  )
  // What could not be saved the last time shows at once, and can be changed when the computer has been asked.
  const state = useSyncExternalStore(edit.subscribe, edit.snapshot, edit.snapshot)
  const [isUnsaved, setUnsaved] = useState(state.own !== null)
  // What is typed from then on is new.
  if (isUnsaved && state.own === null) setUnsaved(false)
  const isLoaded = state.known !== null
  const text = (state.own ?? state.known)?.text ?? null
  const error = useWhyMissing(text !== null, state.failure)

  useEffect(() => {
    if (connected && !isLoaded) void edit.read()
  }, [edit, isLoaded, connected])
  useEffect(() => {
    if (isLoaded && isOvertaken(edit.snapshot())) offerChoice(edit)
  }, [edit, isLoaded])
  useEffect(
    () => () => {
      // What the computer has moved on from waits until the user has chosen.
      if (isOvertaken(edit.snapshot())) return
      edit.save().catch(failure => {
        const head = now('Couldn’t save {title}', { title: now(title).toLowerCase() })
        tell(titleAfter(failure, head), saidFailure(failure))
      })
    },
    [edit, title],
  )

  const save = async () => {
    const goOn = fromHere()
    if (isOvertaken(edit.snapshot())) return offerChoice(edit)
    try {
      await edit.save()
    } catch (failure) {
      if (isOvertaken(edit.snapshot())) return offerChoice(edit)
      return tell(titleAfter(failure, t('Couldn’t save')), saidFailure(failure))
    }
    goOn(leaveScreen)
  }
  const canSave = isLoaded && !offline && state.own !== null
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
            <Missing reason={error} onRetry={() => edit.read()} />
          ) : (
            <ActivityIndicator color={muted} />
          )}
        </View>
      ) : (
        <KeyboardAvoid behavior="padding" style={{ flex: 1 }}>
          {isUnsaved && (
            <View style={{ paddingTop: headerHeight + space.lg, paddingHorizontal: space.xxl }}>
              <AppText variant="secondary" tone="inkSecondary">
                {t('Your last changes were not saved')}
              </AppText>
            </View>
          )}
          <AppTextInput
            multiline
            value={text}
            onChangeText={typed => edit.type(typed)}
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
              paddingTop: (isUnsaved ? 0 : headerHeight) + space.lg,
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

const offerChoice = (edit: EditedText) =>
  offerOvertaken({
    title: now('Your last changes were not saved'),
    onOwn: () => edit.choose(true),
    onTheirs: () => edit.choose(false),
  })
