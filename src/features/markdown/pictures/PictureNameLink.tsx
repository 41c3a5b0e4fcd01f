// A picture shown as its name: within text, and wherever the picture itself can't be displayed.
import { siteNameOfUrl } from '@/i18n/names'
import { Text } from '@/ui/text/Text'
import { useMarkdownTextStyles } from '../markdownTextStyles'
import { useOpenablePicture } from './useOpenablePicture'

export function PictureNameLink({ src, alt }: { src: string; alt: string }) {
  const styles = useMarkdownTextStyles()
  const { source, name, open } = useOpenablePicture(src, alt)
  if (source.from === 'nowhere') return <Text style={styles.file}>{name}</Text>
  return (
    <Text role="link" style={styles.openFile} onPress={open}>
      {source.from === 'web' ? `${name} (${siteNameOfUrl(source.uri)})` : name}
    </Text>
  )
}
