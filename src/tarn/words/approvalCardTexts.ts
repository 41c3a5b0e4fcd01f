// Texts of the card that asks the user before an agent runs a command, edits files or calls a tool.
import { createMessageFormatter, type PlaceholderValues } from '@/i18n'
import { looksLikeIdentifier, quotedName } from '@/i18n/names'
import { baseName } from '../files/paths'

/**
 * `as const` keeps the keys and texts as literal types. The functions below build some keys from
 * parts, so renaming a key here means checking those places too.
 */
export const APPROVAL_MESSAGES = {
  'approvalRequestCard.allowOnce': { en: 'Allow once', zh: '允许一次' },
  'approvalRequestCard.detailTruncated': { en: 'Only the start is shown.', zh: '只显示了开头。' },
  'approvalRequestCard.deny': { en: 'Deny', zh: '拒绝' },
  'approvalRequestCard.alwaysAllow': { en: 'Always allow', zh: '始终允许' },
  'approvalRequestCard.allowConversation': { en: 'Allow this conversation', zh: '允许此对话' },
  'approvalRequestCard.approvalOptions': { en: 'Approval options', zh: '审批选项' },
  'execApprovalRequest.shellLabel': { en: 'Terminal', zh: '终端' },
  'execApprovalRequest.prompt': { en: 'Allow Tarn to run this command?', zh: '允许 Tarn 运行此命令？' },
  'execApprovalRequest.allowSimilarCommands': { en: 'Allow similar commands', zh: '允许类似命令' },
  'patchApprovalRequest.fileEditsLabel': { en: 'Edit files', zh: '编辑文件' },
  'patchApprovalRequest.prompt.one': {
    en: 'Allow Tarn to edit the following file?',
    zh: '允许 Tarn 编辑以下文件？',
  },
  'patchApprovalRequest.prompt.many': {
    en: 'Allow Tarn to edit the following files?',
    zh: '允许 Tarn 编辑以下文件？',
  },
  'patchApprovalRequest.allowAllEdits': { en: 'Allow all edits', zh: '允许所有编辑' },
  'permissionRequest.view': {
    en: 'Allow Tarn to view the contents of {paths}?',
    zh: '允许 Tarn 查看 {paths} 的内容？',
  },
  'permissionRequest.permissionsLabel': { en: 'Permissions', zh: '权限' },
  'composer.mcpToolCallApproval.title': {
    en: 'Allow {connectorName} to run {toolName} tool?',
    zh: '允许 {connectorName} 运行 {toolName} 工具？',
  },
  'composer.mcpToolCallApproval.toolTitle': { en: 'Allow {toolName} to run?', zh: '允许运行 {toolName}？' },
  'composer.mcpToolCallApproval.genericTitle': { en: 'Allow this tool to run?', zh: '允许运行这个工具？' },
  'composer.mcpToolCallApproval.tarnAppsName': { en: 'Tarn Apps', zh: 'Tarn 应用' },
  'composer.mcpToolCallApproval.tarnAppsTitle': {
    en: 'Allow Tarn Apps to {action}?',
    zh: '允许 Tarn 应用{action}？',
  },
  'composer.mcpToolCallApproval.tarnToolTitle': { en: 'Allow {action}?', zh: '允许{action}？' },
  'composer.mcpToolCallApproval.showDetails': { en: 'Show details', zh: '显示详情' },
  'composer.mcpToolCallApproval.hideDetails': { en: 'Hide details', zh: '隐藏详情' },
  'chat.timeline.awaitingApproval': { en: 'Awaiting approval', zh: '等待批准' },
  'chat.composer.placeholder.resolveApproval': {
    en: 'Resolve this approval request to continue',
    zh: '请先处理此批准请求再继续',
  },
} as const

/**
 * Derived from the table, so a misspelled key is a type error.
 */
export type ApprovalMessageKey = keyof typeof APPROVAL_MESSAGES
export const approvalMessage = createMessageFormatter<ApprovalMessageKey>(APPROVAL_MESSAGES)

export type ApprovalCardVariant = 'terminal' | 'edit' | 'mcp' | 'permissions' | 'file-read' | 'other'

export interface ApprovalCardRequest {
  requestKind?: string
  /**
   * Makes the request a tool call unless its kind is 'command' or 'file-change'.
   */
  hasToolParams?: boolean
  /** True if the user can also allow similar commands from now on. */
  similarCommands?: boolean
  shellName?: string
  /**
   * A missing count is treated as one file.
   */
  editedFileCount?: number
  /**
   * If this is missing or empty, the title is the general question about a tool.
   */
  readPaths?: readonly string[]
  mcp?: {
    /**
     * Shown above the title. The title itself names `server`, not this.
     */
    connectorName?: string
    server?: string
    tool?: string
    /** For tools of the Tarn Apps server: the action in words, such as "Find app actions". */
    tarnAppsAction?: string
    /**
     * Keeps the server name out of the title, even if there is no `tarnOwnAction`.
     */
    tarnOwnTool?: boolean
    /** For the desktop's own tools: the action in words, such as "creating a task". */
    tarnOwnAction?: string
  }
}

export interface ApprovalCardWords {
  variant: ApprovalCardVariant
  /** The small line above the title. */
  identity: string | null
  title: string
  allowLabel: string
  denyLabel: string
  /** Label of the button that also allows later requests, such as "Allow this conversation". */
  scopedLabel: string
  /**
   * Goes with `scopedLabel`. Both come from the same branch of `scopedButton`, so that the button
   * does what it says.
   */
  scopedDecision: 'acceptWithExecpolicyAmendment' | 'acceptForSession'
}

/** Shortens names, because there is little space above the buttons. */
const quotedShortName = (name: string) => quotedName(name, 28)

/**
 * The caller binds the language, so the functions below never need to know it.
 */
type Translate = (key: ApprovalMessageKey, values?: PlaceholderValues) => string

/**
 * The order of the checks matters. A command or file change keeps its own card even with tool
 * parameters, while a 'file-read' with parameters becomes 'mcp'. A missing or unknown kind without
 * parameters becomes 'other'.
 */
export function approvalCardVariant(
  requestKind: string | undefined,
  hasToolParams = false,
): ApprovalCardVariant {
  if (requestKind === 'command') return 'terminal'
  if (requestKind === 'file-change') return 'edit'
  if (requestKind === 'tool' || hasToolParams) return 'mcp'
  return requestKind === 'permissions' || requestKind === 'file-read' ? requestKind : 'other'
}

/**
 * Determines the variant once and passes it to the three helpers, so the title, the line above it
 * and the wider option agree on the kind of request.
 */
export function resolveApprovalCardWords(
  request: ApprovalCardRequest,
  translate: Translate,
): ApprovalCardWords {
  const variant = approvalCardVariant(request.requestKind, request.hasToolParams)
  return {
    variant,
    identity: identityOf(variant, request, translate),
    title: titleOf(variant, request, translate),
    allowLabel: translate('approvalRequestCard.allowOnce'),
    denyLabel: translate('approvalRequestCard.deny'),
    ...scopedButton(variant, request, translate),
  }
}

function scopedButton(
  variant: ApprovalCardVariant,
  request: ApprovalCardRequest,
  translate: Translate,
): Pick<ApprovalCardWords, 'scopedLabel' | 'scopedDecision'> {
  // Only this case yields the amendment decision. A terminal request without `similarCommands`
  // falls through to the conversation-wide option.
  if (variant === 'terminal' && request.similarCommands)
    return {
      scopedLabel: translate('execApprovalRequest.allowSimilarCommands'),
      scopedDecision: 'acceptWithExecpolicyAmendment',
    }
  // Edits differ from the remaining variants only in the label. The decision is the same.
  const label =
    variant === 'edit' ? 'patchApprovalRequest.allowAllEdits' : 'approvalRequestCard.allowConversation'
  return { scopedLabel: translate(label), scopedDecision: 'acceptForSession' }
}

/**
 * Null means that the card has no line above its title, as for 'other' or a tool without a
 * connector name.
 */
function identityOf(
  variant: ApprovalCardVariant,
  { shellName, mcp }: ApprovalCardRequest,
  translate: Translate,
): string | null {
  switch (variant) {
    case 'terminal':
      // With the shell "zsh" this gives "Terminal · zsh". Without a shell name the separator is
      // left out as well.
      return translate('execApprovalRequest.shellLabel') + (shellName ? ` · ${shellName}` : '')
    case 'edit':
      return translate('patchApprovalRequest.fileEditsLabel')
    case 'mcp':
      return mcp?.connectorName ?? null
    case 'permissions':
    case 'file-read':
      return translate('permissionRequest.permissionsLabel')
    case 'other':
      return null
  }
}

// Never show the agent's own reason in the title. An agent must not phrase the question that gives it permission.
function titleOf(variant: ApprovalCardVariant, request: ApprovalCardRequest, translate: Translate): string {
  switch (variant) {
    case 'edit':
      // The template type allows just the two keys ending in 'one' and 'many'. Counts of 0 and 1
      // both take 'one'.
      return translate(`patchApprovalRequest.prompt.${(request.editedFileCount ?? 0) > 1 ? 'many' : 'one'}`)
    case 'mcp':
      return toolTitleOf(request.mcp ?? {}, translate)
    case 'file-read':
      // A search of the current folder names no path.
      if (!request.readPaths?.length) return toolTitleOf({}, translate)
      // Shows just the last part of each path, so "notes/plan.md" becomes “plan.md”. Each name is
      // quoted and shortened before joining, so a comma within a name stays inside its quotes.
      return translate('permissionRequest.view', {
        paths: request.readPaths.map(path => quotedShortName(baseName(path))).join(', '),
      })
    // Covers 'terminal', 'permissions' and 'other', which share the question about a command.
    default:
      return translate('execApprovalRequest.prompt')
  }
}

/**
 * Goes from the most specific wording to the most general: an action in words, then the tool with
 * its server, then the tool alone. An empty object gives the general question, which `titleOf`
 * relies on when no path is known.
 */
function toolTitleOf(mcp: NonNullable<ApprovalCardRequest['mcp']>, translate: Translate): string {
  const { server, tool, tarnAppsAction, tarnOwnTool, tarnOwnAction } = mcp
  // Lowers the first letter, because the action continues a sentence: "Install the app" becomes
  // "Allow Tarn Apps to install the app?".
  if (tarnAppsAction)
    return translate('composer.mcpToolCallApproval.tarnAppsTitle', {
      action: tarnAppsAction.charAt(0).toLowerCase() + tarnAppsAction.slice(1),
    })
  // Needs both fields. An own tool without an action in words falls through and is shown by its
  // tool name.
  if (tarnOwnTool && tarnOwnAction)
    return translate('composer.mcpToolCallApproval.tarnToolTitle', { action: tarnOwnAction })
  if (!tool) return translate('composer.mcpToolCallApproval.genericTitle')
  // Names such as create_issue stay without quotes and are not shortened. Other names are quoted,
  // so that their words can't be read as part of the question.
  const toolName = looksLikeIdentifier(tool) ? tool : quotedShortName(tool)
  // The server is always quoted, even if it looks like an identifier. An own tool, or one without
  // a server, gets the title with just the tool name.
  return server && !tarnOwnTool
    ? translate('composer.mcpToolCallApproval.title', { connectorName: quotedShortName(server), toolName })
    : translate('composer.mcpToolCallApproval.toolTitle', { toolName })
}
