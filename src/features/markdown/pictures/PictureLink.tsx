// A picture as a word: within running text, and wherever the picture itself can't be shown.
import { siteName } from '@/i18n/names'
import { Text } from '@/ui/text/Text'
import { useInlineStyles } from '../styles'
import { usePictureOpener } from './usePictureOpener'

export function PictureLink({ src, alt }: { src: string; alt: string }) {
  const styles = useInlineStyles()
  const { source, name, open } = usePictureOpener(src, alt)
  if (source.from === 'nowhere') return <Text style={styles.file}>{name}</Text>
  return (
    <Text role="link" style={styles.openFile} onPress={open}>
      {source.from === 'web' ? `${name} (${siteName(source.uri)})` : name}
    </Text>
  )
}
