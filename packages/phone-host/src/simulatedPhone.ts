// A simulated phone: the data that stays on the phone between runs of the app, and a record of what the app requested
// from the system.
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
  /** `width` and `height` are only needed for images. */
  width?: number
  height?: number
}

export interface SimulatedPhoneOptions {
  platform: PhonePlatform
  width?: number
  height?: number
  /** Safe-area inset on the left and right of a phone in landscape. Defaults to 0. */
  sideInset?: number
  languages?: string[]
  colorScheme?: 'light' | 'dark'
  /** The user's text size as a factor. Defaults to 1. */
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
  /**
   * URLs that the app opened in other apps. Opening the system settings adds "settings:", and leaving the app with the
   * back button adds "back:".
   */
  readonly openedUrls: string[] = []
  readonly sharedContent: unknown[] = []
  readonly notifications: unknown[] = []
  /** The user's last tap on a notification. Null after the app has handled it. */
  lastNotificationResponse: object | null = null
  /** Photos or files that the user picks whenever the app opens a picker. If empty, the user cancels the picker. */
  filesToPick: SimulatedPhoneFile[] = []
  /**
   * The last link with which the app was started. Set by the journeys. Android passes this link again whenever the app
   * starts without a new one.
   */
  relaunchLink: string | null = null
  /**
   * Whether the user allows the app to access the local network. Null on an iPhone that hasn't asked the user yet.
   * Android ignores this.
   */
  hasLocalNetworkPermission: boolean | null = true
  /** Text of the QR code in front of the camera. */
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
