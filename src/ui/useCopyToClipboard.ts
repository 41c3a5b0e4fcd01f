// Copies a text to the clipboard. Once the clipboard has accepted the text, `isCopied` is true for a short time.
import { useEffect, useState } from 'react'
import { clipboard } from '@/platform/clipboard'

export interface CopyToClipboardState {
  isCopied: boolean
  /** Resolves to false if the clipboard rejected the text. */
  copy: () => Promise<boolean>
}

export function useCopyToClipboard(text: string, showCopiedMs: number): CopyToClipboardState {
  // Each copy creates a new object, so that copying again restarts the timer.
  const [copied, setCopied] = useState<{ text: string } | null>(null)
  useEffect(() => {
    if (!copied) return
    const timer = setTimeout(() => setCopied(null), showCopiedMs)
    return () => clearTimeout(timer)
  }, [copied, showCopiedMs])
  const copy = async () => {
    try {
      await clipboard.writeText(text)
    } catch {
      return false
    }
    setCopied({ text })
    return true
  }
  return { isCopied: copied?.text === text, copy }
}
