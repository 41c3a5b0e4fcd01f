// Copies a text and says for a while that it did, but only once the clipboard has taken it.
import { useEffect, useState } from 'react'
import { clipboard } from '@/platform/clipboard'

export interface Copying {
  isCopied: boolean
  /** False when the clipboard refused. */
  copy: () => Promise<boolean>
}

export function useCopied(text: string, markMs: number): Copying {
  // Each copying is an object of its own, so that the next one starts the time anew.
  const [copied, setCopied] = useState<{ text: string } | null>(null)
  useEffect(() => {
    if (!copied) return
    const timer = setTimeout(() => setCopied(null), markMs)
    return () => clearTimeout(timer)
  }, [copied, markMs])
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
