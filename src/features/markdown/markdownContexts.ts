// What the screen around a text lends it: only the screen knows how to open a file, a preview or a picture.
// Where a screen lends nothing, the matching part of the text still shows and stays quiet when pressed.
import { type ComponentType, createContext, use } from 'react'
import type { StyleProp, ViewStyle } from 'react-native'
import type { FileScope } from '@/tarn/conversation/types'
import type { MediaRef } from '@/tarn/files/mediaRef'
import type { WordClock } from './reveal/wordClock'

/** `displayName`: as the text has it, where that is short. Default the path. */
type OpenFile = (path: string, line?: number, displayName?: string) => void
export const FileOpener = createContext<OpenFile | undefined>(undefined)

type OpenLocalPreview = (url: string) => void
export const LocalPreviewOpener = createContext<OpenLocalPreview | undefined>(undefined)

/** Asks the computer whether a relative name is a file. Null: it is none. */
export interface FilePathResolver {
  (path: string): Promise<string | null>
  /** The answer as far as it is known; undefined when the path was never asked for. */
  peek(path: string): string | null | undefined
}
export const MarkdownFileCheck = createContext<FilePathResolver | null>(null)

/** Where the files that a text names belong. */
export interface RelativePathScope extends FileScope {
  /** Where its relative names begin. Default the project's folder. */
  folder?: string
}
export const MarkdownFileScope = createContext<RelativePathScope | null>(null)

interface MediaImageProps {
  mediaRef: MediaRef
  label: string
  style: StyleProp<ViewStyle>
  resizeMode: 'cover' | 'contain'
  onSize(width: number, height: number): void
}
/** Draws a picture that lies on the computer. */
export const MarkdownMediaImage = createContext<ComponentType<MediaImageProps> | null>(null)

/** Where the paired computer is found, "http://192.168.1.20:4310": its pictures load without being asked for. */
export const ComputerOriginContext = createContext<string | null>(null)

/** Private to the markdown views. */
export const MarkdownSelectable = createContext(true)
export const MarkdownMuted = createContext(false)
/** The block is the last one of a reply that still streams. */
export const IsMarkdownBlockGrowingContext = createContext(false)

export const useFileOpener = () => use(FileOpener)
export const useLocalPreviewOpener = () => use(LocalPreviewOpener)

/** Which words of a text are still fading in. Made anew each time the text is drawn. */
export interface WordFadeState {
  clock: WordClock
  now: number
  ms: number
  /** The first word that still fades; those before it are fully there. */
  from: number
}
