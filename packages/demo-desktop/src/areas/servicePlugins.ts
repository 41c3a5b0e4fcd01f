// External services that agents use through skills. Installing a service adds its skill to this computer. Some services
// require a sign-in with a QR code first.
import { encode } from 'uqr'
import type { Clock } from '../clock.ts'
import type { DesktopStateStorage } from '../desktopStateStorage.ts'
import type { DemoDisk } from '../machine/demoDisk.ts'
import { paintPicture } from '../pictures/paint.ts'
import { encodePng } from '../pictures/png.ts'
import { skillNameByServiceId } from '../samples/serviceSkillNames.ts'
import type { ApiEndpoints, RequestingDevice } from '../service/endpoints.ts'
import { type JsonObject, readOptionalBooleanField, readTextField } from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'
import type { SignInPageServer } from './signInPageServer.ts'
import { TARN_SKILLS_FOLDER, writeSkillFile } from './skills.ts'

/**
 * Keeps track of which services are installed and until when each is signed in, and writes or
 * removes the matching skill file. A QR sign-in starts with a code held in memory and a page made
 * by the sign-in server. Opening that page runs a callback that stores the sign-in and installs
 * the service. Meanwhile the client polls, and learns the outcome from whether the code is still
 * there and whether a valid sign-in is stored. Installing a service that needs a sign-in is
 * refused until one is valid.
 */
const QR_CODE_LIFETIME_MS = 120_000
const SIGN_IN_LIFETIME_MS = 30 * 86_400_000
/** Services that require a sign-in with a QR code, with their names. */
const QR_SIGN_IN_SERVICES: ReadonlyMap<string, string> = new Map([['douyin', '抖音']])

interface ServiceState {
  installed: string[]
  /** The day until which the computer is signed in to each service. */
  signedIn: Record<string, string>
}

export function servicePluginEndpoints(
  storage: DesktopStateStorage,
  disk: DemoDisk,
  signIns: SignInPageServer,
  clock: Clock,
): ApiEndpoints {
  const store = storage.openValueStore<ServiceState>('service-plugins', () => ({
    installed: [],
    signedIn: {},
  }))
  /** The latest QR code of each service that is waiting to be scanned. */
  const codes = new Map<string, { until: number }>()

  // Without a stored day, the date parses to NaN, which is never greater than the current time, so
  // the service counts as signed out.
  const isSignedIn = (id: string) => Date.parse(store.current.signedIn[id] ?? '') > clock.now()
  // Changes the skill on disk and the stored list together. The ids must have passed
  // `readServiceId`, since the folder name is looked up without a check.
  const setInstalled = (id: string, installed: boolean) => {
    const folder = `${TARN_SKILLS_FOLDER}/${skillNameByServiceId[id]}`
    if (installed)
      writeSkillFile(disk, folder, { name: skillNameByServiceId[id]!, description: `Works with ${id}.` })
    else disk.removeFileOrFolder(folder)
    // Taking the id out first keeps it from being listed twice. Installing again moves it to the
    // end.
    const others = store.current.installed.filter(each => each !== id)
    store.record({ ...store.current, installed: installed ? [...others, id] : others })
  }
  // Leaves the skill installed. Dropping the code as well means that a scan after signing out no
  // longer signs in again.
  const signOut = (id: string) => {
    const { [id]: _, ...signedIn } = store.current.signedIn
    store.record({ ...store.current, signedIn })
    codes.delete(id)
  }
  const startQrSignIn = (id: string, caller: RequestingDevice) => {
    const code = { until: clock.now() + QR_CODE_LIFETIME_MS }
    // Replaces any earlier code of this service. `onScanned` compares the object itself, so a page
    // opened from an older code has no effect on the stored state.
    codes.set(id, code)
    const onScanned = () => {
      // Ignore codes that have expired or were replaced by a newer one.
      if (codes.get(id) !== code || code.until <= clock.now()) return
      // With the code gone and the sign-in stored, the next poll answers 'connected'.
      codes.delete(id)
      // Only the UTC day is kept, and it is later read as that day's midnight. A scan at 15:00 UTC
      // therefore lasts 29 days and 9 hours.
      const until = new Date(clock.now() + SIGN_IN_LIFETIME_MS).toISOString().slice(0, 10)
      store.record({ ...store.current, signedIn: { ...store.current.signedIn, [id]: until } })
      setInstalled(id, true)
    }
    // The last argument makes the page complete the sign-in as soon as it is opened, without a
    // button.
    const verificationUrl = signIns.createPage(caller, QR_SIGN_IN_SERVICES.get(id) ?? id, onScanned, true)
    return {
      status: 'pending',
      qrImageDataUrl: `data:image/png;base64,${drawQrCode(verificationUrl).toString('base64')}`,
      verificationUrl,
      noticeUrl: `https://${id}.example.com/notice`,
      retryAfterSeconds: 2,
    }
  }

  return {
    requests: {
      'server.listTarnServicePlugins': () => ({
        installed: store.current.installed,
        skills: store.current.installed.map(id => ({
          path: `${TARN_SKILLS_FOLDER}/${skillNameByServiceId[id]}/SKILL.md`,
        })),
      }),
      'server.setTarnServicePluginInstalled'(payload) {
        const id = readServiceId(payload)
        const installed = readOptionalBooleanField(payload, 'installed')
        if (installed === undefined) throw new RequestError('"installed" must be true or false.')
        // Only installing needs a sign-in. Removing a service works after the sign-in has ended,
        // too.
        if (installed && QR_SIGN_IN_SERVICES.has(id) && !isSignedIn(id))
          throw new RequestError('The code hasn’t been scanned yet.')
        setInstalled(id, installed)
      },
      'server.getServicePluginAuthStatus'(payload) {
        const id = readServiceId(payload)
        // The day stays stored after it has passed, while signing out removes it. That is how a
        // lapsed sign-in, which needs renewing, differs from none at all.
        const expiresAt = store.current.signedIn[id]
        return {
          loggedIn: isSignedIn(id),
          reauthorizationRequired: Boolean(expiresAt) && !isSignedIn(id),
          ...(expiresAt && { expiresAt }),
        }
      },
      'server.beginServicePluginQrAuth'(payload, caller) {
        const id = readQrServiceId(payload)
        // A valid sign-in needs no new scan, so the service is just installed. `force` asks for a
        // new code anyway.
        if (isSignedIn(id) && readOptionalBooleanField(payload, 'force') !== true) {
          setInstalled(id, true)
          return { status: 'connected' }
        }
        return startQrSignIn(id, caller)
      },
      'server.pollServicePluginQrAuth'(payload) {
        const id = readQrServiceId(payload)
        const code = codes.get(id)
        // Comes before the check for a sign-in: after a forced start the old one may still be
        // valid, and would be reported as 'connected' before anyone scanned the new code.
        if (code && code.until > clock.now()) return { status: 'pending', retryAfterSeconds: 2 }
        if (code) codes.delete(id)
        // `code` still holds the lapsed code that was just deleted, so this poll says 'expired'
        // even if an older sign-in is valid.
        return { status: !code && isSignedIn(id) ? 'connected' : 'expired' }
      },
      'server.logoutServicePluginAuth': payload => signOut(readQrServiceId(payload)),
    },
  }
}

/**
 * Checks own properties only, so that inherited names such as "toString" don't pass as services.
 */
function readServiceId(payload: JsonObject): string {
  const id = readTextField(payload, 'pluginId')
  if (!Object.hasOwn(skillNameByServiceId, id))
    throw new RequestError(`There is no service ${id}.`, { code: 'NOT_FOUND' })
  return id
}

/**
 * Narrower than `readServiceId`: also refuses known services that have no QR sign-in.
 */
function readQrServiceId(payload: JsonObject): string {
  const id = readServiceId(payload)
  if (!QR_SIGN_IN_SERVICES.has(id)) throw new RequestError('This service has no sign-in.')
  return id
}

const PIXELS_PER_MODULE = 6

function drawQrCode(address: string): Buffer {
  // The border is counted in `size`. With a size of 33, the picture is 198 pixels wide, and pixel
  // 20 falls in module 3.
  const { data, size } = encode(address, { border: 2 })
  const picture = paintPicture(size * PIXELS_PER_MODULE, size * PIXELS_PER_MODULE, (x, y) => {
    // Dark modules become black and everything else white.
    const ink = data[Math.floor(y / PIXELS_PER_MODULE)]?.[Math.floor(x / PIXELS_PER_MODULE)] ? 0 : 255
    return [ink, ink, ink]
  })
  return encodePng(picture)
}
