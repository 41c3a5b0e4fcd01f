// One text file of the computer: its code with line numbers, or how a page of markdown reads.

import { Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { use, useEffect, useState } from 'react'
import { ActivityIndicator, ScrollView, View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { useWhyAway } from '@/features/connection/useConnectionLine'
import { Markdown } from '@/features/markdown/Markdown'
import { RemotePlayer, type RemotePlayerProps } from '@/features/media/InlineVideoCard'
import { openInSystem } from '@/features/media/openInSystem'
import { useT } from '@/i18n'
import { type FileKind, fileKind, fileViewer, KIND_LABELS } from '@/tarn/files/kinds'
import type { MediaFile } from '@/tarn/files/mediaRef'
import type { FileContent } from '@/tarn/methods/textFile'
import { reportFailure } from '@/ui/dialogs/dialogQueue'
import { Icon } from '@/ui/icons/Icon'
import { CodeHeaderTitle, HeaderBlur, HeaderButton, HeaderButtons } from '@/ui/navigation/headerPieces'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useWrapPreference } from '@/ui/navigation/wrapPreference'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centered'
import { space, useColors, withAlpha } from '@/ui/theme/theme'
import { type CodeRow, CodeView } from './CodeView'
import { splitPath } from './splitPath'
import { useHighlighted } from './useHighlighted'

interface FileScreenProps {
  file: MediaFile
  /** Opens there, on the source. */
  line?: number
}

/** The last choice holds for every file opened after it, until the app ends. */
let prefersPreview = true

export function FileScreen({ file, line }: FileScreenProps) {
  const t = useT()
  const { command } = useConnection()
  const namedKind = fileKind(file.name, file.mimeType)
  const { content, error } = useFileContent(file, isText(namedKind))
  const [wrap, toggleWrap] = useWrapPreference()
  const [preview, setPreview] = useState(prefersPreview && !line)
  const path = content?.path ?? ('path' in file.ref ? file.ref.path : file.name)
  // Only the computer can tell that a file is no text, whatever its name says.
  const kind = content?.kind === 'file' ? 'file' : namedKind
  const canPreview = content !== undefined && kind === 'markdown'
  const isPreviewing = canPreview && preview
  const rows = useRows(isText(kind) && !isPreviewing ? content : undefined, path, line)
  const { name, dir } = splitPath(path)
  const share = () =>
    openInSystem(command, file).catch(failure => reportFailure(t("Couldn't open this file"), failure))

  return (
    <View style={{ flex: 1 }}>
      <Stack.Screen
        options={{
          headerTitleAlign: 'center',
          headerTitle: () => (
            <CodeHeaderTitle name={name}>
              {isText(kind)
                ? `${dir || '/'}${rows ? `\u00a0 ${t('{n} lines', { n: rows.length })}` : ''}`
                : t(KIND_LABELS[kind])}
            </CodeHeaderTitle>
          ),
          headerLeft: () => <LeaveButton onPress={leaveScreen} />,
          headerRight: () => (
            <HeaderButtons>
              {canPreview && (
                <HeaderButton
                  icon={isPreviewing ? 'source' : 'preview'}
                  label={isPreviewing ? t('Show source') : t('Show preview')}
                  onPress={() => {
                    prefersPreview = !isPreviewing
                    setPreview(prefersPreview)
                  }}
                />
              )}
              {rows && (
                <HeaderButton
                  icon="wrap"
                  on={wrap}
                  label={wrap ? t("Don't wrap lines") : t('Wrap lines')}
                  onPress={toggleWrap}
                />
              )}
              <HeaderButton icon="share" label={t('Open in…')} onPress={() => void share()} />
            </HeaderButtons>
          ),
        }}
      />
      {isText(kind) ? (
        <TextBody {...{ content, error, rows, wrap, path, line }} />
      ) : kind === 'video' || kind === 'audio' ? (
        <PlayerBody file={file} audio={kind === 'audio'} onOpenInSystem={() => void share()} />
      ) : (
        <FileNotice message={t('This file can only be opened in another app.')} />
      )}
      <HeaderBlur color={useColors().sheet} />
    </View>
  )
}

function PlayerBody(props: RemotePlayerProps) {
  const top = use(HeaderHeightContext) ?? 0
  return (
    <View style={{ flex: 1, justifyContent: 'center', paddingTop: top }}>
      <RemotePlayer {...props} />
    </View>
  )
}

const isText = (kind: FileKind) => fileViewer(kind) === 'code'

interface TextBodyProps {
  content?: FileContent
  error?: string | null
  /** None while a preview of the text is shown. */
  rows?: CodeRow[]
  wrap: boolean
  path: string
  line?: number
}

function TextBody({ content, error, rows, wrap, path, line }: TextBodyProps) {
  const t = useT()
  const top = (use(HeaderHeightContext) ?? 0) + space.lg
  if (error) return <FileNotice message={error} />
  if (!content) return <ActivityIndicator style={{ flex: 1 }} />
  if (!rows) {
    return (
      <ScrollView contentContainerStyle={{ paddingTop: top, paddingHorizontal: 20, paddingBottom: 40 }}>
        <Markdown text={content.text} />
      </ScrollView>
    )
  }
  return (
    <CodeView
      rows={rows}
      wrap={wrap}
      resetKey={path}
      focusLine={line}
      footer={
        content.truncated ? (
          <AppText tone="muted" style={{ paddingHorizontal: 20, paddingTop: space.lg }}>
            {t('The rest of this file is too long to show here.')}
          </AppText>
        ) : undefined
      }
    />
  )
}

export function FileNotice({ message }: { message: string }) {
  const { content } = useColors()
  return (
    <View style={{ flex: 1, alignItems: 'center', justifyContent: 'center', gap: 20, padding: 24 }}>
      <Icon name="file" size={64} color={withAlpha(content, 0.25)} strokeWidth={0.8} />
      <AppText tone="muted" style={CENTERED_TEXT}>
        {message}
      </AppText>
    </View>
  )
}

function useFileContent({ ref, name }: MediaFile, isRequested: boolean) {
  const { command, connected } = useConnection()
  const whyAway = useWhyAway()
  const key = JSON.stringify([ref, name])
  const [read, setRead] = useState<{ key: string; content?: FileContent; error?: string }>({ key })
  const isRead = read.key === key && read.content !== undefined
  useEffect(() => {
    if (isRead || !connected || !isRequested) return
    let wanted = true
    const [ref, name] = JSON.parse(key) as [MediaFile['ref'], string]
    command('project.file', { ref, name }).then(
      content => wanted && setRead({ key, content }),
      failure =>
        wanted && setRead({ key, error: failure instanceof Error ? failure.message : String(failure) }),
    )
    return () => {
      wanted = false
    }
  }, [isRead, connected, isRequested, command, key])
  const { content, error } = read.key === key ? read : {}
  return { content, error: connected || content ? error : whyAway }
}

function useRows(content: FileContent | undefined, path: string, line?: number): CodeRow[] | undefined {
  const { accent } = useColors()
  const colored = useHighlighted(content?.text, path)
  if (!content) return undefined
  const tone = { row: withAlpha(accent, 0.16), gutter: withAlpha(accent, 0.26), fg: accent }
  return content.text.split('\n').map((text, index) => ({
    number: index + 1,
    text,
    runs: colored[index],
    ...(index + 1 === line && { tone }),
  }))
}
