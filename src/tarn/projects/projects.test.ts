/*
 * Checks the rules by which folders are compared, worktree fields are filled in and the home
 * project for chats is found. The folder tables start with normalization, because equality and
 * containment compare normalized paths and inherit its treatment of slashes and case. The later
 * tests pass small literal objects and state which fields or ids must come back, including the
 * difference between a missing, a null and an empty value.
 */
import { describe, expect, test } from 'vitest'
import { sampleProject } from '../testing/sampleThreads'
import { deriveAssociatedWorktreeMetadata, deriveAssociatedWorktreeMetadataPatch } from './associatedWorktree'
import { duplicateProjectId, findChatHome, placesOf } from './chatHomeProject'
import {
  isScratchWorkspacePath,
  isTarnInternalPath,
  isWorkspaceRootWithin,
  normalizeWorkspaceRootForComparison,
  threadOutputHref,
  workspaceRootsEqual,
} from './workspaceRoots'

describe('folders', () => {
  // The same drive root gives "c:/" on Windows or with no platform, but "C:/" on Linux, where case
  // counts. "/private" is dropped only on macOS and only before a whole "var" or "tmp" folder, so
  // "/private/variety" stays as it is.
  test.each<[string, string | undefined, string]>([
    [' /Users//me/src/ ', undefined, '/Users/me/src'],
    ['C:\\\\', undefined, 'c:/'],
    ['C:\\\\', 'win32', 'c:/'],
    ['C:\\\\', 'linux', 'C:/'],
    ['\\\\Server\\Share\\', undefined, '//server/share'],
    ['/private/var/folders/x', 'darwin', '/var/folders/x'],
    ['/private/var/folders/x', undefined, '/private/var/folders/x'],
    ['/private/variety', 'darwin', '/private/variety'],
    ['//', 'linux', '//'],
    ['/', undefined, '/'],
    ['  ', undefined, ''],
  ])('%j on %s is normalized to %j', (root, platform, normal) => {
    expect(normalizeWorkspaceRootForComparison(root, { platform })).toBe(normal)
  })

  // No platform is passed, so the drive letter alone turns on the folding of case. "/Users/Me" has
  // none and keeps its capitals.
  test('differ by upper and lower case, except on Windows', () => {
    expect(workspaceRootsEqual('C:\\Work\\App', 'c:/work/app/')).toBe(true)
    expect(workspaceRootsEqual('/Users/Me', '/users/me')).toBe(false)
  })

  // The parent gets a closing slash before the prefix is compared: "/a/b" becomes "/a/b/", with
  // which "/a/bc" does not start. A root already ends in a slash and gets no second one, or "/"
  // would no longer contain "/a".
  test.each([
    ['/a/bc', '/a/b', false],
    ['/a/b/c', '/a/b', true],
    ['/a', '/', true],
    ['C:\\a', 'c:\\', true],
    ['/a', '', false],
  ])('%j within %j: %s', (root, parent, within) => {
    expect(isWorkspaceRootWithin(root, parent)).toBe(within)
  })

  // A scratch path needs something below the scratch folder, so that folder itself is internal but
  // not scratch. A relative path is neither. After ".tarn" only a hyphen, a slash or the end may
  // follow, which admits ".tarn-dev" and excludes ".tarnished".
  test.each([
    ['/home/me/tarn-codex-workspaces/a', true, true],
    ['/home/me/tarn-codex-workspaces', false, true],
    ['tarn-codex-workspaces/a', false, false],
    ['C:\\Users\\me\\AppData\\Local\\Tarn\\Cache', false, true],
    ['/home/me/.cache/tarnish', false, false],
    ['/home/me/.tarn-dev/x', false, true],
    ['/home/me/.tarnished', false, false],
  ])('%j is scratch: %s, internal: %s', (path, scratch, internal) => {
    expect([isScratchWorkspacePath(path), isTarnInternalPath(path)]).toEqual([scratch, internal])
  })

  // The query encoding turns a space into "+" and escapes "&" and "/", so a file name cannot start
  // another parameter.
  test('builds links to files that a thread produced', () => {
    expect(threadOutputHref('t 1', 'a&b/ü.png', '')).toBe(
      '/api/thread-output?threadId=t+1&file=a%26b%2F%C3%BC.png',
    )
    expect(threadOutputHref('t', 'f', 'd1')).toBe('/api/thread-output?threadId=t&file=f&sha256=d1')
  })
})

test('the associated worktree of a thread is its current one, unless the fields are given', () => {
  const worktree = { worktreePath: '/w', branch: 'b' }
  const all = { associatedWorktreePath: '/w', associatedWorktreeBranch: 'b', associatedWorktreeRef: 'b' }
  expect(deriveAssociatedWorktreeMetadata(worktree)).toEqual(all)
  expect(deriveAssociatedWorktreeMetadataPatch(worktree)).toEqual(all)
  const nothing = {
    associatedWorktreePath: null,
    associatedWorktreeBranch: null,
    associatedWorktreeRef: null,
  }
  // A branch without a worktree path counts for nothing: the full form answers with nulls, the
  // patch with no fields, so that applying it changes nothing.
  expect(deriveAssociatedWorktreeMetadata({ branch: 'b' })).toEqual(nothing)
  expect(deriveAssociatedWorktreeMetadataPatch({ worktreePath: null, branch: 'b' })).toEqual({})
  // An explicit null is a given value. It wins over the current branch "b", and the ref follows
  // it.
  const withNullBranch = { ...worktree, associatedWorktreeBranch: null }
  expect(deriveAssociatedWorktreeMetadataPatch(withNullBranch)).toEqual({
    associatedWorktreePath: '/w',
    associatedWorktreeBranch: null,
    associatedWorktreeRef: null,
  })
  expect(deriveAssociatedWorktreeMetadata({ worktreePath: '' }).associatedWorktreePath).toBe('')
  expect(
    deriveAssociatedWorktreeMetadataPatch({ worktreePath: '', branch: 'b' }).associatedWorktreeBranch,
  ).toBe('b')
})

describe('the home project for chats', () => {
  // The spaces around the home folder must be ignored, or "unmarked" would not be recognized
  // below.
  const paths = { homeDir: ' /home/me ', chatWorkspaceRoot: '/home/me/chats' }
  const home = (fields: object) => sampleProject({ title: 'Home', workspaceRoot: '/home/me', ...fields })

  test('is distinguished from ordinary projects and from groups', () => {
    const projects = [
      home({ id: 'unmarked' }),
      home({ id: 'elsewhere', workspaceRoot: '/srv' }),
      sampleProject({ id: 'chats', kind: 'chat', workspaceRoot: '/srv' }),
      sampleProject({ id: 'bots', kind: 'group' }),
    ]
    const split = (knownPaths: typeof paths | null) => {
      const { own, containers } = placesOf(projects, knownPaths)
      return [own.map(({ id }) => id), containers.map(({ id }) => id)]
    }
    // The group "bots" belongs to neither list. Without known paths only the kind can mark a
    // container, so "unmarked" moves to the ordinary projects.
    expect(split(paths)).toEqual([['elsewhere'], ['unmarked', 'chats']])
    expect(split(null)).toEqual([['unmarked', 'elsewhere'], ['chats']])
  })

  test('is the one that has chats, then the best marked one, then the first', () => {
    const marked = home({ id: 'marked', kind: 'chat' })
    const used = sampleProject({ id: 'used', kind: 'chat', workspaceRoot: '/home/me/chats' })
    const elsewhere = home({ id: 'elsewhere', kind: 'chat', workspaceRoot: '/srv' })
    // A single chat outweighs both the order of the list and the better marks of the other
    // project.
    expect(findChatHome([elsewhere, marked, used], [{ projectId: 'used' }], paths)).toBe('used')
    // "marked" and "twin" are marked equally well, so the earlier one wins, while "used" comes
    // first in the list and still loses.
    expect(findChatHome([used, marked, home({ id: 'twin', kind: 'chat' })], [], paths)).toBe('marked')
    expect(findChatHome([elsewhere], [], paths)).toBeNull()
    expect(findChatHome([marked], [], { homeDir: '', chatWorkspaceRoot: '/home/me' })).toBeNull()
  })

  test('is named in the error when it is created twice', () => {
    const refusal = (id: string) =>
      `Orchestration command invariant failed (project.create): Project '${id}' already uses workspace root '/x'.`
    // The id is read from the text of the error, so this wording has to match what the computer
    // sends.
    expect(duplicateProjectId(refusal('p-1'))).toBe('p-1')
    expect(duplicateProjectId(refusal(''))).toBeNull()
    expect(duplicateProjectId('No room left')).toBeNull()
  })
})
