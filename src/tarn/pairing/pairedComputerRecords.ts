// What the phone stores about the computer that it is paired with.

/** The paired computer. Doesn't contain the bearer token, so it can be stored and shown. */
export interface Desktop {
  name: string
  /**
   * The computer's origin, such as "http://192.168.1.20:4870". Also part of the keys under which its data is stored.
   */
  fingerprint: string
  addresses: string[]
  /** Identifies this pairing. Every pairing gets a new ID, even with the same computer. */
  deviceId: string
}

/** The credential. It is only kept in the secure store and in memory. */
export interface Identity {
  origin: string
  bearer: string
  /** As sent by the computer; not used. */
  expiresAt?: unknown
  /** Identities from older versions contain neither this nor `fingerprint`. */
  deviceId?: string
  fingerprint?: string
}

export interface Pairing {
  readonly desktop: Desktop
  readonly identity: Identity
}

/** Which of the computer's projects and Tarnbots this phone hides. */
export interface Selection {
  /** `projectIds` and `tarnbotIds` are stored, but not used. */
  projectIds: string[]
  tarnbotIds: string[]
  hiddenTarnbotIds: string[]
  hiddenProjectIds: string[]
}
