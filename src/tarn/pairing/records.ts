// What the phone keeps of the computer it is paired with.

/** The paired computer as the phone remembers it. Without the bearer, so that it may be stored and shown. */
export interface Desktop {
  name: string
  /** The computer's origin, "http://192.168.1.20:4870"; names it in the keys of its caches. */
  fingerprint: string
  addresses: string[]
  /** Made anew at each pairing, also with the same computer. */
  deviceId: string
}

/** The credential. It lives in the secure store and in memory, nowhere else. */
export interface Identity {
  origin: string
  bearer: string
  /** As the computer gave it; nobody reads it. */
  expiresAt?: unknown
  /** This and the next one are absent on identities of older versions. */
  deviceId?: string
  fingerprint?: string
}

export interface Pairing {
  readonly desktop: Desktop
  readonly identity: Identity
}

/** What this phone hides of the computer's projects and Tarnbots. */
export interface Selection {
  projectIds: string[]
  tarnbotIds: string[]
  hiddenTarnbotIds: string[]
  hiddenProjectIds: string[]
}
