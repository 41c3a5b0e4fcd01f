// Contexts through which a screen lets its Markdown open files, previews and pictures. Without them, pressing a file
// name does nothing.
import { type ComponentType, createContext, use } from 'react'
import type { StyleProp, ViewStyle } from 'react-native'
import type { FileScope } from '@/tarn/conversation/conversationTypes'
import type { MediaRef } from '@/tarn/files/mediaRef'
import type { WordClock } from './reveal/wordFadeTimeline'

/** `named` is the file name as the text wrote it. Set only if `path` is a guess. */
type OpenFile = (path: string, line?: number, named?: string) => void
export const FileOpener = createContext<OpenFile | undefined>(undefined)

/**
 * Whether `FileOpener` also opens pictures that have no `MarkdownFileScope`. In a chat, only the screen may know where
 * they are. Other screens let the image viewer load them by their path.
 */
export const PicturesUseFileOpener = createContext(true)

type OpenLocalPreview = (url: string) => void
export const LocalPreviewOpener = createContext<OpenLocalPreview | undefined>(undefined)

/**
 * Asks the computer whether a relative path is a file. Resolves to the full path, or to null if the file doesn't exist.
 */
export interface FileExistenceChecker {
  (path: string): Promise<string | null>
  /** Returns the cached result, or undefined if the path was never checked. */
  peek(path: string): string | null | undefined
}
export const MarkdownFileCheck = createContext<FileExistenceChecker | null>(null)

/** The project and folder that the files mentioned in a text belong to. */
export interface RelativePathBase extends FileScope {
  /** The folder that relative paths start from. Default: the project's folder. */
  folder?: string
}
export const MarkdownFileScope = createContext<RelativePathBase | null>(null)

interface MediaImageProps {
  mediaRef: MediaRef
  label: string
  style: StyleProp<ViewStyle>
  resizeMode: 'cover' | 'contain'
  onSize(width: number, height: number): void
}
/** Displays a picture that is stored on the computer. */
export const MarkdownMediaImage = createContext<ComponentType<MediaImageProps> | null>(null)

/**
 * Origin of the paired computer, such as "http://192.168.1.20:4310". Pictures from this address are loaded without
 * asking the user.
 */
export const ComputerWebOriginContext = createContext<string | null>(null)

// The following contexts are used only by the Markdown components themselves.

export const MarkdownSelectable = createContext(true)
export const MarkdownMuted = createContext(false)
/** Whether the block is the last one of a reply that is still streaming. */
export const IsMarkdownBlockStreamingContext = createContext(false)

export const useFileOpener = () => use(FileOpener)
export const useLocalPreviewOpener = () => use(LocalPreviewOpener)

/** The words of a text that are still fading in. A new object is created each time the text is rendered. */
export interface WordFadeIn {
  clock: WordClock
  /** Time for which the opacity of the words is computed. */
  now: number
  /** Duration of the fade. */
  ms: number
  /** Index of the first word that is still fading in. All words before it are fully visible. */
  from: number
}
