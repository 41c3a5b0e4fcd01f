// The cards of a turn: generated images and videos, requests for a secret, plugins that an agent suggests, and visuals
// and app cards that the agent showed on the computer.
import { baseName } from '../files/paths'
import type { ThreadActivity } from '../live/projectAndThreadRecords'
import { memoizePerObject } from '../memoizePerObject'
import {
  asText,
  firstNonBlankText,
  listOrEmpty,
  omitUndefined,
  recordOrEmpty,
  type UnknownRecord,
} from '../tools/payloadValues'
import { humanizeToolIdentifier } from '../tools/toolNames'
import { TOOL_ACTIVITY_KINDS } from './activityKinds'
import type {
  FileScope,
  MediaEntry,
  PluginSuggestion,
  PluginSuggestionItem,
  SecretRequestItem,
  ShownOnComputerItem,
  TurnItem,
} from './conversationTypes'
import { isVisualShownActivity } from './turnMetadata'
import { toolCallIdOf } from './turnToolCalls'

/**
 * Typed as a set of `unknown`, so the raw `data.kind` from a payload can be looked up without a
 * check of its type first.
 */
const IMAGE_KINDS: ReadonlySet<unknown> = new Set(['tarn.generated_image', 'codex.generated_image'])
const VIDEO_KIND = 'tarn.generated_video'

/**
 * Replays the image generation activities in order and keeps one entry per tool call, which later
 * activities replace. Replacing a key in a `Map` keeps its position, so a card stays in place
 * while it goes from pending to ready or failed.
 */
export function generatedMedia(
  activities: readonly ThreadActivity[],
  sourceId: string,
  scope: FileScope,
): MediaEntry[] {
  const entries = new Map<string, MediaEntry>()
  for (const activity of imageGenerationActivities(activities)) {
    const payload = recordOrEmpty(activity.payload)
    const data = recordOrEmpty(payload.data)
    // The tool call id links the start of a generation with its end. An activity without one falls
    // back to its own id and so gets a card of its own.
    const id = toolCallIdOf(payload) ?? activity.id
    const previous = entries.get(id)
    // The kind of the earlier entry counts too. A failure that says nothing about the medium would
    // otherwise turn a pending video card into an image card.
    const isVideo = data.media === 'video' || data.kind === VIDEO_KIND || previous?.kind === 'video'
    const media = { id, kind: isVideo ? 'video' : 'image', sourceId } as const
    const path = asText(data.path)

    // A completion that neither reports a failure nor names a path with a known kind changes
    // nothing, so a card that was pending stays pending.
    if (activity.kind !== 'tool.completed') {
      // A late progress report must not turn a finished card back into a pending one, so reports
      // with a path and entries that are ready are left alone. A failed entry can become pending
      // again.
      const isNewlyPending =
        !path && previous?.status !== 'ready' && (activity.kind === 'tool.started' || isRunning(payload))
      if (isNewlyPending) entries.set(id, { ...media, status: 'pending', ...aspectRatioOf(data) })
    } else if (data.kind === 'tarn.image_generation.failure' || payload.status === 'failed')
      entries.set(id, { ...media, status: 'failed' })
    else if (path && (data.kind === VIDEO_KIND || IMAGE_KINDS.has(data.kind))) {
      // The id has to be the path, because `extractTurnOutputVideos` reads it as a known path to
      // avoid a second card for the same video.
      const file = { id: path, name: baseName(path), ref: { path, ...scope } }
      // The ratio is taken from the earlier entry, not from the completion. A start with 1.5
      // followed by a completion gives a ready card with 1.5, and a completion without a start
      // gives none.
      const { aspectRatio } = previous ?? {}
      entries.set(id, { ...media, status: 'ready', ...(aspectRatio && { aspectRatio }), file })
    }
  }
  return [...entries.values()]
}

const imageGenerationActivities = memoizePerObject((activities: readonly ThreadActivity[]) =>
  activities.filter(({ kind, payload: value }) => {
    if (!TOOL_ACTIVITY_KINDS.has(kind)) return false
    const payload = recordOrEmpty(value)
    return firstNonBlankText(payload.itemType, recordOrEmpty(payload.data).itemType) === 'image_generation'
  }),
)

/**
 * Lowercasing first makes "inProgress" match as "inprogress", and "IN_PROGRESS" as "in_progress".
 */
function isRunning(payload: UnknownRecord): boolean {
  const status = firstNonBlankText(payload.status, recordOrEmpty(payload.data).status)?.toLowerCase()
  return status === 'inprogress' || status === 'in_progress'
}

/**
 * Accepts ratios from 1:4 to 4:1, both included. For 5, `NaN` or the string "1.5", the result is
 * an empty object, so spreading it adds no field.
 */
function aspectRatioOf({ aspectRatio }: UnknownRecord): { aspectRatio?: number } {
  const isValid = typeof aspectRatio === 'number' && aspectRatio >= 0.25 && aspectRatio <= 4
  return isValid ? { aspectRatio } : {}
}

/**
 * Whether the card shows media that is being generated, or a request for a secret. These cards disappear when their
 * turn ends, because the computer may never report their end.
 */
export function isPendingCard(card: MediaEntry | TurnItem): boolean {
  return ('status' in card && card.status === 'pending') || ('type' in card && card.type === 'secret')
}

/** All cards except images and videos, in the order in which a turn shows them. */
export const nonMediaCards = memoizePerObject((activities: readonly ThreadActivity[]) => [
  ...elsewhereCards(activities),
  ...secretRequests(activities),
  ...pluginSuggestionItems(activities),
])

/** The requests that the user hasn't answered yet. */
export const secretRequests = memoizePerObject((activities: readonly ThreadActivity[]) => {
  // Keyed by request id, so a repeated request replaces the open one instead of adding a second
  // card. The order of the activities matters: a resolution removes a request that came before it,
  // not one that follows.
  const open = new Map<string, SecretRequestItem>()
  for (const { id, kind, payload: value } of activities) {
    if (kind !== 'secret.requested' && kind !== 'secret.resolved') continue
    const payload = recordOrEmpty(value)
    const requestId = asText(payload.requestId)
    // Without an id, no resolution could ever be matched to the request, and it would stay open.
    if (!requestId) continue
    if (kind === 'secret.resolved') open.delete(requestId)
    else if (!asText(payload.outcome))
      open.set(requestId, { type: 'secret', id, label: asText(payload.label) ?? '' })
  }
  return [...open.values()]
})

export function pluginSuggestionItems(activities: readonly ThreadActivity[]): PluginSuggestionItem[] {
  return activities.flatMap(({ id, kind, payload: value }) => {
    if (kind !== 'plugin.suggested') return []
    const payload = recordOrEmpty(value)
    const suggestionId = asText(payload.suggestionId)
    // Each suggestion is checked by itself. A malformed one becomes an empty list, which `flatMap`
    // drops, and the others stay on the card.
    const suggestions = listOrEmpty(payload.suggestions).flatMap(
      suggestion => parseSuggestion(suggestion) ?? [],
    )
    if (!suggestionId || suggestions.length === 0) return []
    return [{ type: 'pluginSuggestion' as const, id, suggestionId, suggestions }]
  })
}

function parseSuggestion(value: unknown): PluginSuggestion | null {
  const suggestion = recordOrEmpty(value)
  const text = (field: keyof PluginSuggestion) => asText(suggestion[field])
  const pluginId = text('pluginId')
  const sourceKind = text('sourceKind')
  const displayName = text('displayName')
  const developerName = text('developerName')
  const shortDescription = text('shortDescription')
  const signIn = text('signIn')
  // An unknown source kind rejects the whole suggestion, whereas an unknown `signIn` further down
  // is just treated as undefined.
  if (!pluginId || !isSourceKind(sourceKind) || !displayName || !developerName || !shortDescription)
    return null
  // Without this id, there is no way to know which connector is meant.
  if (sourceKind === 'mcp-connector' && !text('connectorPresetId')) return null
  return omitUndefined<PluginSuggestion>({
    pluginId,
    sourceKind,
    displayName,
    developerName,
    shortDescription,
    iconUrl: text('iconUrl') ?? null,
    requiresAuth: suggestion.requiresAuth === true,
    toolkitSlug: text('toolkitSlug'),
    signIn: signIn === 'managed' || signIn === 'credentials' || signIn === 'setup' ? signIn : undefined,
    connectorPresetId: text('connectorPresetId'),
    servicePluginId: text('servicePluginId'),
    marketplaceName: text('marketplaceName'),
    pluginName: text('pluginName'),
  })
}

function isSourceKind(kind: string | undefined): kind is PluginSuggestion['sourceKind'] {
  return (
    kind === 'tarn-app' ||
    kind === 'tarn-service-plugin' ||
    kind === 'mcp-connector' ||
    kind === 'tarn-catalog' ||
    kind === 'tarn-bundled'
  )
}

/** Returns the visuals and app cards that the agent showed on the computer. */
export function elsewhereCards(activities: readonly ThreadActivity[]): ShownOnComputerItem[] {
  return activities.flatMap(activity => {
    const { id } = activity
    const payload = recordOrEmpty(activity.payload)
    if (isVisualShownActivity(activity))
      return [
        omitUndefined<ShownOnComputerItem>({
          type: 'elsewhere',
          id,
          what: 'visual',
          title: asText(payload.title),
        }),
      ]
    // The kind is compared first, so the search through the whole payload runs just for completed
    // tools. A tool that is still running gets no card.
    if (activity.kind !== 'tool.completed' || !hasAppContent(activity)) return []
    const tool = asText(recordOrEmpty(payload.data).toolName)
    return [
      omitUndefined<ShownOnComputerItem>({
        type: 'elsewhere',
        id,
        what: 'app',
        title: tool && humanizeToolIdentifier(tool),
      }),
    ]
  })
}

const hasAppContent = memoizePerObject((activity: ThreadActivity) =>
  containsMarker(activity.payload, 'profile=mcp-app'),
)

/** Searches all strings within a payload, at most `maxDepth` levels deep. */
export function containsMarker(value: unknown, marker: string, maxDepth = 6): boolean {
  // Strings are checked before the depth, so a string directly below the last allowed object is
  // still found. With a `maxDepth` of 1, the marker is found in { a: 'marker' } but not in { a: {
  // b: 'marker' } }. Arrays count as a level, and keys aren't searched.
  if (typeof value === 'string') return value.includes(marker)
  if (typeof value !== 'object' || value === null || maxDepth <= 0) return false
  return Object.values(value).some(inner => containsMarker(inner, marker, maxDepth - 1))
}
