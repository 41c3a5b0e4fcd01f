// A phone as it lies there: what it keeps while no app runs, and what apps asked of it.
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { pathToFileURL } from 'node:url'

export type PhonePlatform = 'android' | 'ios'

/** A photo or another file on the phone. */
export interface SimulatedPhoneFile {
  name: string
  mimeType: string
  bytes: Uint8Array
  /** Of a picture. */
  width?: number
  height?: number
}

export interface SimulatedPhoneOptions {
  platform: PhonePlatform
  width?: number
  height?: number
  /** What its camera and its corners cover left and right while it lies turned. Default 0. */
  sideInset?: number
  languages?: string[]
  colorScheme?: 'light' | 'dark'
  /** How much larger its owner wants to read. Default 1. */
  fontScale?: number
}

export class SimulatedPhone {
  readonly platform: PhonePlatform
  readonly languages: string[]
  readonly colorScheme: 'light' | 'dark'
  readonly screen: {
    width: number
    height: number
    topInset: number
    bottomInset: number
    sideInset: number
    fontScale: number
  }
  readonly folder = mkdtempSync(path.join(tmpdir(), 'tarn-phone-'))
  readonly mmkvStores = new Map<string, Map<string, unknown>>()
  readonly keychain = new Map<string, string>()
  clipboard = ''
  /** Addresses that the app handed to the system; "back:" when the back button left the app. */
  readonly openedUrls: string[] = []
  readonly sharedContent: unknown[] = []
  readonly notifications: unknown[] = []
  /** What its owner chooses whenever the system asks for photos or files; nothing: the owner goes back. */
  filesToPick: SimulatedPhoneFile[] = []
  /** Android hands it to every start that has no link of its own, as the one that started the app once. */
  relaunchLink: string | null = null
  /**
   * Whether its owner lets the app reach computers nearby, as whoever uses it did long ago. Null on an iPhone that is
   * still to ask.
   */
  hasLocalNetworkPermission: boolean | null = true
  /** The text of the code before its camera. */
  visibleQrCode: string | null = null

  constructor({
    platform,
    width = 412,
    height = 915,
    sideInset = 0,
    languages = ['en-US'],
    colorScheme = 'light',
    fontScale = 1,
  }: SimulatedPhoneOptions) {
    this.platform = platform
    this.languages = languages
    this.colorScheme = colorScheme
    this.screen = { width, height, topInset: 24, bottomInset: 24, sideInset, fontScale }
    for (const name of ['documents', 'cache']) mkdirSync(path.join(this.folder, name))
  }

  folderUrl(folder: 'documents' | 'cache'): string {
    return `${pathToFileURL(path.join(this.folder, folder))}/`
  }

  deleteStoredFiles(): void {
    rmSync(this.folder, { recursive: true, force: true })
  }
}
