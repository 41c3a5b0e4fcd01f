// Outside services that agents use through a skill: installed ones put theirs among the skills of this computer, and
// one wants its code to be scanned first. A sign-in that succeeds installs the service by itself.
import { encode } from 'uqr'
import type { Clock } from '../clock.ts'
import type { Memory } from '../keep.ts'
import type { Disk } from '../machine/disk.ts'
import { paint } from '../pictures/paint.ts'
import { writePng } from '../pictures/png.ts'
import { serviceSkills } from '../samples/servicePlugins.ts'
import type { Area, Caller } from '../service/area.ts'
import { type Fields, optionalFlag, text } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'
import type { SignInPages } from './signInPages.ts'
import { SKILLS_FOLDER, writeSkill } from './skills.ts'

const CODE_VALID_MS = 120_000
const SIGNED_IN_FOR_MS = 30 * 86_400_000
/** Services that want a code to be scanned, by their names. */
const WITH_CODE: ReadonlyMap<string, string> = new Map([['douyin', '抖音']])

interface Services {
  installed: string[]
  /** By service: until when the computer is signed in to it. */
  signedIn: Record<string, string>
}

export function servicePluginsArea(memory: Memory, disk: Disk, signIns: SignInPages, clock: Clock): Area {
  const kept = memory.value<Services>('service-plugins', () => ({ installed: [], signedIn: {} }))
  /** Codes that were shown and may still be scanned. */
  const codes = new Map<string, { until: number }>()

  const isSignedIn = (id: string) => Date.parse(kept.now.signedIn[id] ?? '') > clock.now()
  const setInstalled = (id: string, installed: boolean) => {
    const folder = `${SKILLS_FOLDER}/${serviceSkills[id]}`
    if (installed) writeSkill(disk, folder, { name: serviceSkills[id]!, description: `Works with ${id}.` })
    else disk.remove(folder)
    const others = kept.now.installed.filter(each => each !== id)
    kept.record({ ...kept.now, installed: installed ? [...others, id] : others })
  }
  const signOut = (id: string) => {
    const { [id]: _, ...signedIn } = kept.now.signedIn
    kept.record({ ...kept.now, signedIn })
    codes.delete(id)
  }
  const showCode = (id: string, caller: Caller) => {
    const code = { until: clock.now() + CODE_VALID_MS }
    codes.set(id, code)
    const scanned = () => {
      // An older code is worth nothing once there is a newer one.
      if (codes.get(id) !== code || code.until <= clock.now()) return
      codes.delete(id)
      const until = new Date(clock.now() + SIGNED_IN_FOR_MS).toISOString().slice(0, 10)
      kept.record({ ...kept.now, signedIn: { ...kept.now.signedIn, [id]: until } })
      setInstalled(id, true)
    }
    const verificationUrl = signIns.begin(caller, WITH_CODE.get(id) ?? id, scanned, true)
    return {
      status: 'pending',
      qrImageDataUrl: `data:image/png;base64,${codePicture(verificationUrl).toString('base64')}`,
      verificationUrl,
      noticeUrl: `https://${id}.example.com/notice`,
      retryAfterSeconds: 2,
    }
  }

  return {
    requests: {
      'server.listTarnServicePlugins': () => ({
        installed: kept.now.installed,
        skills: kept.now.installed.map(id => ({ path: `${SKILLS_FOLDER}/${serviceSkills[id]}/SKILL.md` })),
      }),
      'server.setTarnServicePluginInstalled'(payload) {
        const id = serviceOf(payload)
        const installed = optionalFlag(payload, 'installed')
        if (installed === undefined) throw new Refusal('"installed" must be true or false.')
        if (installed && WITH_CODE.has(id) && !isSignedIn(id))
          throw new Refusal('The code hasn’t been scanned yet.')
        setInstalled(id, installed)
      },
      'server.getServicePluginAuthStatus'(payload) {
        const id = serviceOf(payload)
        const expiresAt = kept.now.signedIn[id]
        return {
          loggedIn: isSignedIn(id),
          reauthorizationRequired: Boolean(expiresAt) && !isSignedIn(id),
          ...(expiresAt && { expiresAt }),
        }
      },
      'server.beginServicePluginQrAuth'(payload, caller) {
        const id = withCode(payload)
        if (isSignedIn(id) && optionalFlag(payload, 'force') !== true) {
          setInstalled(id, true)
          return { status: 'connected' }
        }
        return showCode(id, caller)
      },
      'server.pollServicePluginQrAuth'(payload) {
        const id = withCode(payload)
        const code = codes.get(id)
        if (code && code.until > clock.now()) return { status: 'pending', retryAfterSeconds: 2 }
        if (code) codes.delete(id)
        return { status: !code && isSignedIn(id) ? 'connected' : 'expired' }
      },
      'server.logoutServicePluginAuth': payload => signOut(withCode(payload)),
    },
  }
}

function serviceOf(payload: Fields): string {
  const id = text(payload, 'pluginId')
  if (!Object.hasOwn(serviceSkills, id))
    throw new Refusal(`There is no service ${id}.`, { code: 'NOT_FOUND' })
  return id
}

function withCode(payload: Fields): string {
  const id = serviceOf(payload)
  if (!WITH_CODE.has(id)) throw new Refusal('This service has no sign-in.')
  return id
}

const DOT = 6

function codePicture(address: string): Buffer {
  const { data, size } = encode(address, { border: 2 })
  const picture = paint(size * DOT, size * DOT, (x, y) => {
    const ink = data[Math.floor(y / DOT)]?.[Math.floor(x / DOT)] ? 0 : 255
    return [ink, ink, ink]
  })
  return writePng(picture)
}
