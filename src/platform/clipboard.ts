// The clipboard. Writing rejects when the system refuses, so that "Copied" is only said when it is true.
import * as Clipboard from 'expo-clipboard'

export interface ClipboardPicture {
  dataUrl: string
  width: number
  height: number
}

export const clipboard = {
  async writeText(text: string): Promise<void> {
    if (!(await Clipboard.setStringAsync(text))) throw new Error('The clipboard refused the text.')
  },
  /** Browsers lend it to secure pages only. */
  canRead: (): boolean => true,
  readText: (): Promise<string> => Clipboard.getStringAsync(),
  hasPicture: (): Promise<boolean> => Clipboard.hasImageAsync(),
  async readPicture(): Promise<ClipboardPicture | null> {
    const image = await Clipboard.getImageAsync({ format: 'png' })
    return image ? { dataUrl: image.data, width: image.size.width, height: image.size.height } : null
  },
  /** Tells when the content changes, and of what kinds it is. */
  onChange(listener: (kinds: readonly string[]) => void): () => void {
    const subscription = Clipboard.addClipboardListener(event => listener(event.contentTypes))
    return () => subscription.remove()
  },
}
