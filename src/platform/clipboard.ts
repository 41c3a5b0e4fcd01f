// The system's clipboard. Writing rejects if the system refuses it, so that the app doesn't show "Copied" by mistake.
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
  /** False in browsers if the page isn't secure. Such pages can't read the clipboard. */
  canRead: (): boolean => true,
  readText: (): Promise<string> => Clipboard.getStringAsync(),
  hasPicture: (): Promise<boolean> => Clipboard.hasImageAsync(),
  async readPicture(): Promise<ClipboardPicture | null> {
    const image = await Clipboard.getImageAsync({ format: 'png' })
    return image ? { dataUrl: image.data, width: image.size.width, height: image.size.height } : null
  },
  /** Calls the listener with the types of the content whenever the clipboard changes. */
  onChange(listener: (kinds: readonly string[]) => void): () => void {
    const subscription = Clipboard.addClipboardListener(event => listener(event.contentTypes))
    return () => subscription.remove()
  },
}
