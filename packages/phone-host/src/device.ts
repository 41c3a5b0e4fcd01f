// A phone as it lies there: what it keeps while no app runs, and what apps asked of it.
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { pathToFileURL } from 'node:url'

export type Platform = 'android' | 'ios'

/** A photo or another file on the phone. */
export interface OwnFile {
  name: string
  mimeType: string
  bytes: Uint8Array
  /** Of a picture. */
  width?: number
  height?: number
}

export interface DeviceOptions {
  platform: Platform
  width?: number
  height?: number
  /** What its camera and its corners cover left and right while it lies turned. Default 0. */
  sides?: number
  languages?: string[]
  scheme?: 'light' | 'dark'
  /** How much larger its owner wants to read. Default 1. */
  fontScale?: number
}

export class Device {
  readonly platform: Platform
  readonly languages: string[]
  readonly scheme: 'light' | 'dark'
  readonly screen: {
    width: number
    height: number
    top: number
    bottom: number
    sides: number
    fontScale: number
  }
  readonly folder = mkdtempSync(path.join(tmpdir(), 'tarn-phone-'))
  readonly stores = new Map<string, Map<string, unknown>>()
  readonly keychain = new Map<string, string>()
  clipboard = ''
  /** Addresses that the app handed to the system; "back:" when the back button left the app. */
  readonly opened: string[] = []
  readonly shared: unknown[] = []
  readonly notified: unknown[] = []
  /** What its owner chooses whenever the system asks for photos or files; nothing: the owner goes back. */
  chosen: OwnFile[] = []
  /** Android hands it to every start that has no link of its own, as the one that started the app once. */
  startLink: string | null = null
  /**
   * Whether its owner lets the app reach computers nearby, as whoever uses it did long ago. Null on an iPhone that is
   * still to ask.
   */
  mayReachNearby: boolean | null = true
  /** The text of the code before its camera. */
  codeInSight: string | null = null

  constructor({
    platform,
    width = 412,
    height = 915,
    sides = 0,
    languages = ['en-US'],
    scheme = 'light',
    fontScale = 1,
  }: DeviceOptions) {
    this.platform = platform
    this.languages = languages
    this.scheme = scheme
    this.screen = { width, height, top: 24, bottom: 24, sides, fontScale }
    for (const name of ['documents', 'cache']) mkdirSync(path.join(this.folder, name))
  }

  address(folder: 'documents' | 'cache'): string {
    return `${pathToFileURL(path.join(this.folder, folder))}/`
  }

  throwAway(): void {
    rmSync(this.folder, { recursive: true, force: true })
  }
}
