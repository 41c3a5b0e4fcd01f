// The editor for what a Tarnbot is, and for what the user wants it to know.
import { Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { use, useEffect, useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { useOffline, useWhyMissing } from '@/features/connection/useConnectionLine'
import { keptVersion } from '@/features/sessions/keptForms'
import { t as now, type TextKey, useT } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailure'
import { saidFailure } from '@/i18n/failures/saidFailure'
import type { TarnbotFile } from '@/tarn/methods/tarnbotFiles'
import { chooseAction, tell, titleAfter } from '@/ui/dialogs/dialogQueue'
import { CircleButton } from '@/ui/glass/CircleButton'
import { KeyboardAvoid } from '@/ui/keyboard/KeyboardAvoid'
import { fromHere } from '@/ui/navigation/fromHere'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput } from '@/ui/text/AppTextInput'
import { CENTERED_TEXT } from '@/ui/text/centered'
import { MONO_FONT } from '@/ui/text/fonts'
import { space, typography, useColors } from '@/ui/theme/theme'
import { EditedFile } from './editedFile'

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
  const [edit] = useState(
    () => new EditedFile(command, keptVersion(tarnbotId, file), { tarnbotId, file: file as TarnbotFile }),
  )
  // What could not be saved the last time shows at once, and can be changed when the computer has been asked.
  const [text, setText] = useState(() => edit.unsaved()?.text ?? null)
  const [isLoaded, setLoaded] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)
  const error = useWhyMissing(text !== null, failure)

  useEffect(() => {
    if (isLoaded || !connected) return
    let wanted = true
    edit.load().then(
      loaded => {
        if (!wanted) return
        setText(loaded)
        setLoaded(true)
        if (edit.overtaken !== null) offerOvertaken(edit, setText)
      },
      reason => wanted && setFailure(plainFailure(reason)),
    )
    return () => {
      wanted = false
    }
  }, [edit, isLoaded, connected])
  useEffect(
    () => () => {
      edit.saveLast().catch(failure => {
        const head = now('Couldn’t save {title}', { title: now(title).toLowerCase() })
        tell(titleAfter(failure, head), saidFailure(failure))
      })
    },
    [edit, title],
  )

  const save = async () => {
    const goOn = fromHere()
    try {
      await edit.save()
    } catch (failure) {
      if (!(await edit.wasOvertaken()))
        return tell(titleAfter(failure, t('Couldn’t save')), saidFailure(failure))
      setText(edit.text)
      return offerOvertaken(edit, setText)
    }
    goOn(leaveScreen)
  }
  const canSave = isLoaded && text !== null && !offline && edit.isDirty()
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
            <AppText tone="inkSecondary" style={CENTERED_TEXT}>
              {error}
            </AppText>
          ) : (
            <ActivityIndicator color={muted} />
          )}
        </View>
      ) : (
        <KeyboardAvoid behavior="padding" style={{ flex: 1 }}>
          <AppTextInput
            multiline
            value={text}
            onChangeText={typed => {
              edit.type(typed)
              setText(typed)
            }}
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
              paddingTop: headerHeight + space.lg,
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

/** Without an answer it is offered again the next time. */
function offerOvertaken(edit: EditedFile, show: (text: string) => void): void {
  const { overtaken } = edit
  if (overtaken === null) return
  const use = () => {
    edit.text = overtaken
    edit.overtaken = null
    show(overtaken)
  }
  chooseAction({
    title: now('Your last changes were not saved'),
    message: now('This text has changed on your computer since. Yours would take its place.'),
    actions: [
      { label: now('Use my text'), onPress: use },
      { label: now('Discard'), destructive: true, onPress: () => edit.forgetUnsaved() },
    ],
  })
}
