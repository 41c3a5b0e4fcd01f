// Copies a text and says for a while that it did, but only once the clipboard has taken it.
import { useEffect, useState } from 'react'
import { clipboard } from '@/platform/clipboard'

export interface CopyToClipboard {
  isCopied: boolean
  /** False when the clipboard refused. */
  copy: () => Promise<boolean>
}

export function useCopyToClipboard(text: string, showCopiedMs: number): CopyToClipboard {
  // Each copying is an object of its own, so that the next one starts the time anew.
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
