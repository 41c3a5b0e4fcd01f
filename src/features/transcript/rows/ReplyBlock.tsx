// A reply of the agent, with its menu, images and links to files.
import { use, useState } from 'react'
import { Pressable } from 'react-native'
import { Markdown } from '@/features/markdown/Markdown'
import { FileOpener } from '@/features/markdown/markdownContexts'
import { useT } from '@/i18n'
import { hasMouse } from '@/platform/mouse'
import { selectableTextPressProps } from '@/platform/selectableTextPressProps'
import type { Turn } from '@/tarn/conversation/conversationTypes'
import {
  FilePathIndex,
  parseFileOpenTarget,
  parseThreadOutputLink,
  resolveFileMention,
} from '@/tarn/files/fileToOpen'
import { extractAbsolutePathsFromText } from '@/tarn/files/referencedFiles'
import { haptics } from '@/ui/haptics'
import { longPressProps } from '@/ui/menus/longPressProps'
import { MountOnFirstOpen } from '@/ui/sheets/MountOnFirstOpen'
import { sizes } from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'
import { AgentReplyMenu } from '../menus/AgentReplyMenu'
import { StepSheet } from '../sheets/StepSheet'
import { readBooleanOrRef, TranscriptOpened, TurnPositionContext } from '../transcriptContexts'

interface ReplyBlockProps {
  itemId: string
  text: string
  streaming?: boolean
  turn: Turn
}

export function ReplyBlock({ itemId, text, streaming = false, turn }: ReplyBlockProps) {
  const t = useT()
  const [menuOpen, setMenuOpen] = useState(false)
  const [isSelectingText, setSelectingText] = useState(false)
  const openMenu = () => {
    haptics.present()
    setMenuOpen(true)
  }
  return (
    <>
      <Pressable
        // Otherwise, VoiceOver treats the reply as a single element, and can't reach the links and buttons in it.
        accessible={false}
        {...(!streaming && { ...longPressProps(openMenu), accessibilityHint: t('Long-press for actions') })}
        // Holding the mouse button selects text, so it must not open the menu.
        {...(hasMouse() && { onLongPress: undefined })}
        {...selectableTextPressProps}
        // Shows the normal text cursor instead of the one for buttons.
        style={{ paddingHorizontal: sizes.screenPadding, cursor: 'auto' }}
      >
        <ReplyFileOpener text={text} turn={turn}>
          <Reply text={text} streaming={streaming} />
        </ReplyFileOpener>
      </Pressable>
      <MountOnFirstOpen open={menuOpen}>
        {() => (
          <AgentReplyMenu
            itemId={itemId}
            text={text}
            turn={turn}
            open={menuOpen}
            onClose={() => setMenuOpen(false)}
            onSelectText={() => setSelectingText(true)}
          />
        )}
      </MountOnFirstOpen>
      <MountOnFirstOpen open={isSelectingText}>
        {() => (
          <StepSheet
            open={isSelectingText}
            title={t('Select text')}
            detail={text}
            onClose={() => setSelectingText(false)}
          />
        )}
      </MountOnFirstOpen>
    </>
  )
}

/**
 * Opens files from the links in a reply. If a link contains only a part of a path, looks for the file in the turn's
 * files, and then in the full paths of the reply.
 */
function ReplyFileOpener({
  text,
  turn,
  children,
}: React.PropsWithChildren<Pick<ReplyBlockProps, 'text' | 'turn'>>) {
  const openFile = use(FileOpener)
  const resolveAndOpenFile = useStableCallback((target: string, line?: number) => {
    if (parseThreadOutputLink(target)) openFile?.(target, line)
    else {
      const linkTarget = parseFileOpenTarget(target)
      const turnPaths = new FilePathIndex(turn.knownAbsolutePaths ?? [])
      const file = resolveFileMention(
        linkTarget.path,
        turnPaths,
        new FilePathIndex(extractAbsolutePathsFromText(text)),
      )
      openFile?.(file.path, linkTarget.line ?? line, file.named)
    }
  })
  return <FileOpener value={openFile && resolveAndOpenFile}>{children}</FileOpener>
}

interface ReplyProps {
  text: string
  streaming: boolean
}

export function Reply({ text, streaming }: ReplyProps) {
  const opened = use(TranscriptOpened)
  const isNewest = use(TurnPositionContext) === 'open'
  // Decided only once, so that text that the reader has already seen isn't animated again.
  const [shouldAnimate] = useState(
    () => readBooleanOrRef(opened) && (isNewest || typeof opened === 'boolean'),
  )
  return <Markdown text={text} streaming={streaming} selectable={hasMouse()} animate={shouldAnimate} />
}
