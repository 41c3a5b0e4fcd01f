// Access modes: how much an agent may do without asking. Has the three modes, their texts, and the confirmation for
// full access. The functions for the phone's camera at the end have nothing to do with agents.
import { getLanguage, type Language } from '@/i18n'
import {
  type DesktopPermissionMode,
  type RuntimePermissionMode,
  runtimeModeOf,
  tarnRuntimeMode,
} from '@/tarn/agentProviders'
import type { ConfirmationQuestion } from '@/ui/dialogs/dialogQueue'
import type { IconName } from '@/ui/icons/Icon'

export const PERMISSION_MODES: readonly DesktopPermissionMode[] = ['approval-required', 'auto', 'full-access']
export const DEFAULT_PERMISSION_MODE: DesktopPermissionMode = 'approval-required'
/** Access of new chats until the user chooses a default. */
export const DEFAULT_ACCESS: RuntimePermissionMode = runtimeModeOf(DEFAULT_PERMISSION_MODE)

export interface LabelAndDescription {
  label: string
  description: string
}

const PERMISSION_MESSAGES: Record<DesktopPermissionMode, Record<Language, LabelAndDescription>> = {
  'approval-required': {
    en: {
      label: 'Ask for approval',
      description: 'Always ask to edit external files and use the internet',
    },
    zh: { label: '需要批准', description: '编辑外部文件和使用互联网时始终请求批准' },
  },
  auto: {
    en: {
      label: 'Approve for me',
      description: 'Only ask for actions detected as potentially unsafe',
    },
    zh: { label: '自动批准', description: '仅在检测到操作可能不安全时询问' },
  },
  'full-access': {
    en: {
      label: 'Full access',
      description: 'Unrestricted access to the internet and any file on your computer',
    },
    zh: { label: '完全访问', description: '不受限制地访问互联网和你电脑上的所有文件' },
  },
}

export function permissionModeWords(
  mode: DesktopPermissionMode,
  language = getLanguage(),
): LabelAndDescription {
  return PERMISSION_MESSAGES[mode][language]
}

export interface AccessMode {
  /** The phone's name for the mode. */
  readonly id: RuntimePermissionMode
  /** The computer's name for the same mode. */
  readonly mode: DesktopPermissionMode
  readonly label: string
  readonly hint: ''
  readonly icon: IconName
  readonly destructive?: true
}

const ICONS: Record<DesktopPermissionMode, IconName> = {
  'approval-required': 'raisedHand',
  auto: 'shieldCode',
  'full-access': 'shieldAccess',
}

/** Without `language`, the labels always follow the app's current language. */
export function accessModes(language?: Language): AccessMode[] {
  return PERMISSION_MODES.map(mode => ({
    id: runtimeModeOf(mode),
    mode,
    get label() {
      return permissionModeWords(mode, language).label
    },
    hint: '',
    icon: ICONS[mode],
    ...(mode === 'full-access' && { destructive: true }),
  }))
}

export const ACCESS_MODES: readonly AccessMode[] = accessModes()

/** An unknown mode is shown as the most restrictive one. */
export function accessMode(runtimeMode: string | null | undefined, language?: Language): AccessMode {
  const modes = language ? accessModes(language) : ACCESS_MODES
  const permissionMode = tarnRuntimeMode(runtimeMode)
  return modes.find(({ mode }) => mode === permissionMode) ?? (modes[0] as AccessMode)
}

/** The confirmation to show before a chat gets this access, or null if none is needed. */
export function accessSafetyPrompt(runtimeMode: string): ConfirmationQuestion | null {
  if (runtimeMode !== 'full-access') return null
  const { label, description } = permissionModeWords('full-access')
  return { title: label, message: description, confirm: label, destructive: true }
}

export interface CameraPermissionStatus {
  granted: boolean
  status: string
  canAskAgain: boolean
}

/**
 * Returns what to do before using the camera. "go": use it. "explain": say why, then let the system ask. "settings":
 * the user can allow the camera only in the phone's settings.
 */
export function permissionStep({
  granted,
  status,
  canAskAgain,
}: CameraPermissionStatus): 'go' | 'explain' | 'settings' {
  if (granted) return 'go'
  return status === 'undetermined' || canAskAgain ? 'explain' : 'settings'
}
