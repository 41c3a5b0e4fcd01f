// One reply of the agent's, with its menu, its pictures and its links to files.
import { use, useState } from 'react'
import { Pressable } from 'react-native'
import { FileOpener } from '@/features/markdown/contexts'
import { Markdown } from '@/features/markdown/Markdown'
import { useT } from '@/i18n'
import { hasMouse } from '@/platform/mouse'
import { textPress } from '@/platform/textPress'
import type { Turn } from '@/tarn/conversation/types'
import { extractAbsolutePathsFromText } from '@/tarn/files/mentions'
import { fileNamed, KnownPaths, parseFileOpenTarget, parseThreadOutputLink } from '@/tarn/files/openTarget'
import { haptics } from '@/ui/haptics'
import { holdForMenu } from '@/ui/menus/holdForMenu'
import { FromFirstOpening } from '@/ui/sheets/FromFirstOpening'
import { sizes } from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'
import { hasOpened, TranscriptOpened, TurnStanding } from '../contexts'
import { ReplyMenu } from '../menus/ReplyMenu'
import { StepSheet } from '../sheets/StepSheet'

interface ReplyBlockProps {
  itemId: string
  text: string
  streaming?: boolean
  turn: Turn
}

export function ReplyBlock({ itemId, text, streaming = false, turn }: ReplyBlockProps) {
  const t = useT()
  const [menuOpen, setMenuOpen] = useState(false)
  const [selecting, setSelecting] = useState(false)
  const openMenu = () => {
    haptics.present()
    setMenuOpen(true)
  }
  return (
    <>
      <Pressable
        // VoiceOver would take all of it for one element, and get to no link and no button in it.
        accessible={false}
        {...(!streaming && { ...holdForMenu(openMenu), accessibilityHint: t('Long-press for actions') })}
        // Who holds the first button of a mouse is about to select words.
        {...(hasMouse() && { onLongPress: undefined })}
        {...textPress}
        // It reads as a text, not as a button.
        style={{ paddingHorizontal: sizes.screenPadding, cursor: 'auto' }}
      >
        <ReplyFiles text={text} turn={turn}>
          <Reply text={text} streaming={streaming} />
        </ReplyFiles>
      </Pressable>
      <FromFirstOpening open={menuOpen}>
        {() => (
          <ReplyMenu
            itemId={itemId}
            text={text}
            turn={turn}
            open={menuOpen}
            onClose={() => setMenuOpen(false)}
            onSelectText={() => setSelecting(true)}
          />
        )}
      </FromFirstOpening>
      <FromFirstOpening open={selecting}>
        {() => (
          <StepSheet
            open={selecting}
            title={t('Select text')}
            detail={text}
            onClose={() => setSelecting(false)}
          />
        )}
      </FromFirstOpening>
    </>
  )
}

/** Finds the files that links only hint at: among those that the turn is about, or else the full paths of the reply. */
function ReplyFiles({
  text,
  turn,
  children,
}: React.PropsWithChildren<Pick<ReplyBlockProps, 'text' | 'turn'>>) {
  const openFile = use(FileOpener)
  const openResolved = useStableCallback((target: string, line?: number) => {
    if (parseThreadOutputLink(target)) openFile?.(target, line)
    else {
      const found = parseFileOpenTarget(target)
      const touched = new KnownPaths(turn.knownAbsolutePaths ?? [])
      const file = fileNamed(found.path, touched, new KnownPaths(extractAbsolutePathsFromText(text)))
      openFile?.(file.path, found.line ?? line, file.named)
    }
  })
  return <FileOpener value={openFile && openResolved}>{children}</FileOpener>
}

interface ReplyProps {
  text: string
  streaming: boolean
}

export function Reply({ text, streaming }: ReplyProps) {
  const opened = use(TranscriptOpened)
  const isNewest = use(TurnStanding) === 'open'
  // Once and for all: what the reader has seen doesn't come in again.
  const [animates] = useState(() => hasOpened(opened) && (isNewest || typeof opened === 'boolean'))
  return <Markdown text={text} streaming={streaming} selectable={hasMouse()} animate={animates} />
}
