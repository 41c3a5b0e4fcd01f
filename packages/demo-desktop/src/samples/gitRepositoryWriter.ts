// Writes git repositories without running git, because starting git a dozen times takes longer than most tests that
// need a project.
import { createHash } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { deflateSync } from 'node:zlib'

export type FileContentsByPath = Record<string, string | Uint8Array>

export interface SampleCommit {
  subject: string
  /** Files that the commit adds or changes. All others stay as they are. */
  files: FileContentsByPath
}

interface GitObjects {
  /** Compressed git objects, by their path in the "objects" folder. */
  objects: Map<string, Buffer>
  newest: string
  /** Blob ids of all files in the newest commit, by path. */
  blobs: Map<string, string>
}

const FIRST_COMMIT = 1_767_600_000
const KEEPER = 'Demo <demo@example.com>'

/** Git sorts names by their bytes. All names here are ASCII, so comparing strings gives the same order. */
const byName = ([one]: [string, ...unknown[]], [other]: [string, ...unknown[]]) => (one < other ? -1 : 1)

const sha1 = (bytes: Buffer) => createHash('sha1').update(bytes).digest()

/**
 * Creates the git objects of these commits. `commits` must start with the oldest one. Their dates are one day apart.
 */
export function createGitObjects(commits: readonly SampleCommit[]): GitObjects {
  const objects = new Map<string, Buffer>()
  const add = (kind: string, content: Uint8Array): string => {
    const object = Buffer.concat([Buffer.from(`${kind} ${content.length}\0`), content])
    const id = sha1(object).toString('hex')
    objects.set(`${id.slice(0, 2)}/${id.slice(2)}`, deflateSync(object, { level: 1 }))
    return id
  }
  const addTree = (files: [path: string, blob: string][]): string => {
    const entries = [...Map.groupBy(files, ([path]) => path.split('/', 1)[0]!)].map(
      ([name, inside]): [string, Buffer] => {
        const [first, blob] = inside[0]!
        const isFile = first === name
        const id = isFile ? blob : addTree(inside.map(([path, blob]) => [path.slice(name.length + 1), blob]))
        const entry = Buffer.from(`${isFile ? '100644' : '40000'} ${name}\0`)
        // Git sorts a folder as if its name ended with a slash.
        return [isFile ? name : `${name}/`, Buffer.concat([entry, Buffer.from(id, 'hex')])]
      },
    )
    return add('tree', Buffer.concat(entries.sort(byName).map(([, entry]) => entry)))
  }

  const blobs = new Map<string, string>()
  let newest = ''
  commits.forEach(({ subject, files }, index) => {
    for (const [path, content] of Object.entries(files)) blobs.set(path, add('blob', Buffer.from(content)))
    const by = `${KEEPER} ${FIRST_COMMIT + index * 86_400} +0000`
    const lines = [
      `tree ${addTree([...blobs])}`,
      ...(newest ? [`parent ${newest}`] : []),
      `author ${by}`,
      `committer ${by}`,
      '',
      subject,
    ]
    newest = add('commit', Buffer.from(lines.join('\n')))
  })
  return { objects, newest, blobs }
}

/**
 * Creates git's index file, with all of these files staged. Git itself checks whether the files on the disk have
 * changed.
 */
function createIndex(blobs: ReadonlyMap<string, string>): Buffer {
  const entries = [...blobs].sort(byName).map(([path, blob]) => {
    const entry = Buffer.alloc((62 + path.length + 8) & ~7)
    entry.writeUInt32BE(0o100644, 24)
    entry.write(blob, 40, 'hex')
    entry.writeUInt16BE(path.length, 60)
    entry.write(path, 62)
    return entry
  })
  const head = Buffer.from('DIRC\0\0\0\x02\0\0\0\0')
  head.writeUInt32BE(entries.length, 8)
  const content = Buffer.concat([head, ...entries])
  return Buffer.concat([content, sha1(content)])
}

function writeFiles(folder: string, files: Iterable<[string, string | Buffer]>): void {
  for (const [name, content] of files) {
    const file = path.join(folder, name)
    mkdirSync(path.dirname(file), { recursive: true })
    writeFileSync(file, content)
  }
}

/** Writes two repositories: one into `origin`, and a clone of it into the project's `folder`. */
export function writeClone(
  folder: string,
  origin: string,
  { objects, newest, blobs }: GitObjects,
  branches: readonly string[],
): void {
  const config = (bare: boolean) => `[core]\n\trepositoryformatversion = 0\n\tbare = ${bare}\n`
  writeFiles(path.join(origin, 'objects'), objects)
  writeFiles(origin, [
    ['refs/heads/main', `${newest}\n`],
    ['config', config(true)],
    ['HEAD', 'ref: refs/heads/main\n'],
  ])
  const gitFolder = path.join(folder, '.git')
  writeFiles(path.join(gitFolder, 'objects'), objects)
  writeFiles(gitFolder, [
    ...['heads/main', ...branches.map(name => `heads/${name}`), 'remotes/origin/main'].map(
      (ref): [string, string] => [`refs/${ref}`, `${newest}\n`],
    ),
    ['refs/remotes/origin/HEAD', 'ref: refs/remotes/origin/main\n'],
    ['index', createIndex(blobs)],
    [
      'config',
      `${config(false)}\tlogallrefupdates = true
[remote "origin"]
\turl = ${JSON.stringify(origin)}
\tfetch = +refs/heads/*:refs/remotes/origin/*
[branch "main"]
\tremote = origin
\tmerge = refs/heads/main
`,
    ],
    ['HEAD', 'ref: refs/heads/main\n'],
  ])
}
