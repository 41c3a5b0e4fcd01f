// The editor for what a Tarnbot is, and for what the user wants it to know.
import { Stack, useLocalSearchParams } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { use, useEffect, useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { useOffline, useWhyAway } from '@/features/connection/useConnectionLine'
import { t as now, type TextKey, tMaybe, useT } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailure'
import type { TarnbotFile } from '@/tarn/methods/tarnbotFiles'
import { tell } from '@/ui/dialogs/dialogQueue'
import { CircleButton } from '@/ui/glass/CircleButton'
import { KeyboardAvoid } from '@/ui/keyboard/KeyboardAvoid'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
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
  const { tarnbotId = '', file = '' } = useLocalSearchParams<{ tarnbotId?: string; file?: string }>()
  return <FileEditor key={`${tarnbotId}\n${file}`} tarnbotId={tarnbotId} file={file} />
}

function FileEditor({ tarnbotId, file }: { tarnbotId: string; file: string }) {
  const t = useT()
  const { muted, ink } = useColors()
  const offline = useOffline()
  const headerHeight = use(HeaderHeightContext) ?? 0
  const { title, placeholder } = WORDS.get(file) ?? OTHER
  const { command, deviceKey, connected } = useConnection()
  const [edit] = useState(() => new EditedFile(command, deviceKey, { tarnbotId, file: file as TarnbotFile }))
  const [text, setText] = useState<string | null>(null)
  const [failure, setFailure] = useState<string | null>(null)
  const whyAway = useWhyAway()
  const error = connected ? failure : whyAway
  const isMissing = text === null

  useEffect(() => {
    if (!isMissing || !connected) return
    let wanted = true
    edit.load().then(
      loaded => wanted && setText(loaded),
      reason => wanted && setFailure(plainFailure(reason)),
    )
    return () => {
      wanted = false
    }
  }, [edit, isMissing, connected])
  useEffect(
    () => () => {
      edit.saveLast().catch(failure => {
        tell(now('Couldn’t save {title}', { title: now(title).toLowerCase() }), plainFailure(failure))
      })
    },
    [edit, title],
  )

  const save = () => edit.save().then(leaveScreen, failure => tell(t('Couldn’t save'), plainFailure(failure)))
  const canSave = text !== null && edit.isDirty() && !offline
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
              {tMaybe(error)}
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
              edit.text = typed
              setText(typed)
            }}
            editable={!offline}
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
