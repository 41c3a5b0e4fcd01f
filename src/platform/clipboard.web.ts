// The browser's clipboard. Only secure pages can use it, and no page is notified of changes.
import type { ClipboardPicture } from './clipboard'

export type { ClipboardPicture }

async function findImageItem(): Promise<ClipboardItem | null> {
  const items = await navigator.clipboard.read()
  return items.find(item => item.types.includes('image/png')) ?? null
}

export const clipboard = {
  async writeText(text: string): Promise<void> {
    if (navigator.clipboard) return navigator.clipboard.writeText(text)
    // On plain HTTP, a page can only set the text during a copy event. Selecting the text in a hidden field, as is
    // often done, fails here, because an open menu takes the focus back.
    let isCopied = false
    const onCopy = (event: ClipboardEvent) => {
      event.preventDefault()
      event.clipboardData?.setData('text/plain', text)
      isCopied = true
    }
    document.addEventListener('copy', onCopy)
    document.execCommand('copy')
    document.removeEventListener('copy', onCopy)
    if (!isCopied) throw new Error('The clipboard refused the text.')
  },
  canRead: (): boolean => typeof navigator.clipboard?.readText === 'function',
  readText: async (): Promise<string> => (await navigator.clipboard?.readText()) ?? '',
  async hasPicture(): Promise<boolean> {
    try {
      // Without this permission, reading the clipboard would show an unexpected prompt.
      const permission = await navigator.permissions.query({ name: 'clipboard-read' as PermissionName })
      return permission.state === 'granted' && (await findImageItem()) !== null
    } catch {
      return false
    }
  },
  async readPicture(): Promise<ClipboardPicture | null> {
    const item = await findImageItem()
    if (!item) return null
    const blob = await item.getType('image/png')
    const bitmap = await createImageBitmap(blob)
    const dataUrl = await new Promise<string>((resolve, reject) => {
      const reader = new FileReader()
      reader.onload = () => resolve(String(reader.result))
      reader.onerror = () => reject(reader.error)
      reader.readAsDataURL(blob)
    })
    return { dataUrl, width: bitmap.width, height: bitmap.height }
  },
  onChange: (_listener: (kinds: readonly string[]) => void) => () => {},
}
