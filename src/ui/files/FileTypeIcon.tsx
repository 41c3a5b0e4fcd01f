// The icon next to the name of a file or folder.
import { memo } from 'react'
import { GlyphIcon } from '../icons/Icon'
import { useColors } from '../theme/theme'
import { FILE_ICON_GLYPHS } from './fileGlyphs'
import { FOLDER_ICON_NAMES, getFileIconName } from './knownFileTypes'

export { FILE_ICON_GLYPHS } from './fileGlyphs'

/** Returns undefined, because no file icon has its own color. All of them have the secondary text color. */
export function fileIconColor(_glyph: string): string | undefined {
  return undefined
}

interface FileTypeIconProps {
  name: string
  isDir: boolean
  isOpen?: boolean
  /** Default 18. */
  size?: number
}

export const FileTypeIcon = memo(function FileTypeIcon({
  name,
  isDir,
  isOpen = false,
  size = 18,
}: FileTypeIconProps) {
  const { inkSecondary } = useColors()
  const folder = isOpen ? FOLDER_ICON_NAMES.open : FOLDER_ICON_NAMES.closed
  const glyph = isDir ? folder : getFileIconName(name)
  const color = (!isDir && fileIconColor(glyph)) || inkSecondary
  return <GlyphIcon descriptor={FILE_ICON_GLYPHS[glyph]} size={size} color={color} />
})
