// The model of a sequence diagram: its participants, and one list of all messages, notes and blocks. Callers of `parse`
// receive this model.
import { KivaError } from '../../contract/diagramError.ts'
import { configValueToText, isPlainObject, readConfigValue } from '../../reading/config.ts'
import { parseYaml } from '../../reading/yaml.ts'
import { MessageType } from './sequenceMessageTypes.ts'
import type {
  BoxData,
  MessageText,
  NotePlacement,
  SequenceActor,
  SequenceBox,
  SequenceMessage,
  SequenceNote,
  SequenceStatement,
} from './sequenceModelTypes.ts'
import { sequenceSemanticError } from './throwSequenceSemanticError.ts'

type SignalOptions = Partial<Pick<SequenceMessage, 'from' | 'to' | 'activate' | 'centralConnection'>>
type ParticipantStatement = Extract<SequenceStatement, { draw?: unknown }>

interface WrapSettings {
  wrap?: boolean
  sequenceWrap?: boolean
}

export class SequenceModel {
  readonly type = 'sequence'
  title?: string
  accTitle?: string
  accDescr?: string
  /** The participants by id, in the order of their first appearance. Later declarations don't change the order. */
  readonly actors = new Map<string, SequenceActor>()
  /**
   * How many messages come before the statement that creates a participant, by the participant's id. `destroyedActors`
   * has the same for destroy statements.
   */
  readonly createdActors = new Map<string, number>()
  readonly destroyedActors = new Map<string, number>()
  readonly boxes: SequenceBox[] = []
  readonly messages: SequenceMessage[] = []
  readonly notes: SequenceNote[] = []

  /** Whether texts wrap by default, as set for all types of diagrams. Takes precedence over `sequenceWrap`. */
  readonly wrapEnabled?: boolean
  readonly sequenceWrap: boolean

  // ---- State while statements are applied

  /** Number of open activations of each participant. */
  readonly active = new Map<string, number>()
  currentBox?: SequenceBox
  /** The participant that was added or updated last. */
  prevActor?: string
  /**
   * The participants of the last create and destroy statements, until the message that creates or destroys them. It has
   * to be the next message.
   */
  lastCreated?: string
  lastDestroyed?: string

  constructor({ wrap, sequenceWrap = false }: WrapSettings) {
    if (wrap !== undefined) this.wrapEnabled = wrap
    this.sequenceWrap = sequenceWrap
  }

  /** Whether texts wrap if they have no "wrap:" or "nowrap:" prefix. */
  autoWrap(): boolean {
    return this.wrapEnabled ?? this.sequenceWrap
  }

  apply(statements: readonly SequenceStatement[]): void {
    for (const statement of statements) this.applyOne(statement)
  }

  private applyOne(statement: SequenceStatement): void {
    switch (statement.type) {
      case 'addParticipant':
        this.addActor(statement)
        break
      case 'createParticipant':
        this.addParticipantCreatedByMessage(statement)
        break
      case 'destroyParticipant':
        this.lastDestroyed = statement.actor
        this.destroyedActors.set(statement.actor, this.messages.length)
        break
      case 'addMessage':
        this.assertMatchesCreateOrDestroyStatement(statement.from, statement.to)
        this.addSignal(statement.signalType, statement.msg, statement)
        break
      case 'markParticipant':
        this.addLifelineEvent(statement.actor, statement.signalType)
        break
      case 'blockBorder':
        this.addSignal(statement.signalType, statement.text)
        break
      case 'addNote':
        this.addNote(statement.actor, statement.placement, statement.text)
        break
      case 'sequenceIndex':
        this.appendMessage({ message: statement.numbering, wrap: false, type: MessageType.autonumber })
        break
      case 'boxStart':
        this.addBox(statement.boxData)
        break
      case 'boxEnd':
        this.currentBox = undefined
        break
      default:
        addActorInfo(this.actors.get(statement.actor)!, statement.type, statement.text.text)
    }
  }

  // ---- Participants

  private addActor({ actor: id, draw, description, config }: ParticipantStatement): void {
    const settings = config === undefined ? {} : parseParticipantConfig(id, config)
    const kind = readConfigValue(settings, 'type')
    const alias = readConfigValue(settings, 'alias')
    const type = kind == null ? draw : configValueToText(kind)
    const isNamed = description !== undefined && description.text !== id
    const label = alias && !isNamed ? { ...description, text: configValueToText(alias) } : description

    const existing = this.actors.get(id)
    const box = existing?.box ?? this.currentBox
    if (existing) {
      if (this.currentBox && box !== this.currentBox) {
        const [boxName, currentBoxName] = [box?.name ?? '', this.currentBox.name ?? '']
        sequenceSemanticError(
          `A same participant should only be defined in one Box: ${existing.name} can't be in '${boxName}' and in '${currentBoxName}' at the same time.`,
        )
      }
      if (box) existing.box = box
      if (label === undefined) return
    }
    const shownLabel = label === undefined || type === undefined ? { text: id } : label
    this.actors.set(id, {
      ...(box && { box }),
      name: id,
      description: shownLabel.text,
      wrap: shownLabel.wrap ?? this.autoWrap(),
      ...(this.prevActor !== undefined && { prevActor: this.prevActor }),
      links: new Map(),
      properties: new Map(),
      type: type ?? 'participant',
    })
    const previousActor = this.prevActor === undefined ? undefined : this.actors.get(this.prevActor)
    if (previousActor) previousActor.nextActor = id
    this.currentBox?.actorKeys.push(id)
    this.prevActor = id
  }

  private addParticipantCreatedByMessage(statement: ParticipantStatement): void {
    const { actor } = statement
    if (this.actors.has(actor))
      sequenceSemanticError(
        "It is not possible to have actors with the same id, even if one is destroyed before the next is created. Use 'AS' aliases to simulate the behavior",
      )
    this.lastCreated = actor
    this.addActor(statement)
    this.createdActors.set(actor, this.messages.length)
  }

  private addBox({ text, wrap, color }: BoxData): void {
    this.currentBox = {
      ...(text !== undefined && { name: text }),
      wrap: wrap ?? this.autoWrap(),
      fill: color,
      actorKeys: [],
    }
    this.boxes.push(this.currentBox)
  }

  /** The first message after a create or destroy statement must involve that participant. */
  private assertMatchesCreateOrDestroyStatement(senderId: string, receiverId: string): void {
    const [created, destroyed] = [this.lastCreated, this.lastDestroyed]
    if (created !== undefined) {
      if (receiverId !== created)
        sequenceSemanticError(
          `The created participant ${created} does not have an associated creating message after its declaration. Please check the sequence diagram.`,
        )
      this.lastCreated = undefined
    } else if (destroyed !== undefined) {
      if (receiverId !== destroyed && senderId !== destroyed)
        sequenceSemanticError(
          `The destroyed participant ${destroyed} does not have an associated destroying message after its declaration. Please check the sequence diagram.`,
        )
      this.lastDestroyed = undefined
    }
  }

  // ---- Messages, notes and blocks

  private addLifelineEvent(participantId: string, messageType: number): void {
    const openActivations = this.active.get(participantId) ?? 0
    if (messageType === MessageType.activeStart) this.active.set(participantId, openActivations + 1)
    if (messageType === MessageType.activeEnd) {
      if (openActivations < 1)
        sequenceSemanticError(`Trying to inactivate an inactive participant (${participantId})`)
      this.active.set(participantId, openActivations - 1)
    }
    this.addSignal(messageType, undefined, { from: participantId })
  }

  private addSignal(
    type: number,
    text?: MessageText,
    { from, to, activate = false, centralConnection = 0 }: SignalOptions = {},
  ): void {
    this.appendMessage({
      ...(from !== undefined && { from }),
      ...(to !== undefined && { to }),
      message: text?.text ?? '',
      wrap: text?.wrap ?? this.autoWrap(),
      type,
      activate,
      centralConnection,
    })
  }

  private addNote(actor: SequenceNote['actor'], placement: NotePlacement, text: MessageText): void {
    const [from, to] = typeof actor === 'string' ? [actor, actor] : actor
    const { text: message, wrap = this.autoWrap() } = text
    this.notes.push({ actor, placement, message, wrap })
    this.appendMessage({ from, to, message, wrap, type: MessageType.note, placement })
  }

  private appendMessage(entry: Omit<SequenceMessage, 'id'>): void {
    this.messages.push({ id: String(this.messages.length), ...entry })
  }
}

/**
 * Parses the configuration of a participant. If it has several lines, it is either YAML, or JSON without the outer
 * braces.
 */
function parseParticipantConfig(id: string, config: string): Record<string, unknown> {
  const parseInBraces = () => parseYaml(`{\n${config}\n}`)
  try {
    const value = config.includes('\n') ? parseMultilineConfig(config, parseInBraces) : parseInBraces()
    return isPlainObject(value) ? value : {}
  } catch (error) {
    const reason = error instanceof Error ? error.message : configValueToText(error)
    throw new KivaError(`Config of participant "${id}" is not valid YAML. ${reason}`, 'syntax', {
      type: 'sequence',
    })
  }
}

function parseMultilineConfig(config: string, parseInBraces: () => unknown): unknown {
  try {
    return parseYaml(`${config}\n`)
  } catch (error) {
    try {
      return parseInBraces()
    } catch {
      throw error
    }
  }
}

function addActorInfo(
  actor: SequenceActor,
  statementType: 'addLinks' | 'addALink' | 'addProperties' | 'addDetails',
  text: string,
): void {
  if (statementType === 'addDetails') actor.details = text
  else if (statementType === 'addALink') addLink(actor.links, text)
  else addJsonEntries(statementType === 'addLinks' ? actor.links : actor.properties, text)
}

/** Reads a text such as "Dashboard@https://example.com". Ignores it if the label or the address is missing. */
function addLink(links: Map<string, unknown>, text: string): void {
  const at = text.indexOf('@')
  const [label, url] = [text.slice(0, Math.max(at, 0)).trim(), text.slice(at + 1).trim()]
  if (label && url) links.set(label, url)
}

/** Adds the entries of a JSON object. Ignores texts that aren't valid JSON. */
function addJsonEntries(entries: Map<string, unknown>, text: string): void {
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    return
  }
  for (const [key, entry] of Object.entries(value ?? {})) entries.set(key, entry)
}
