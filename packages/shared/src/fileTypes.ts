// What is known of files by the ends of their names, a row for each type. Whoever shows, opens, names or sends a file
// reads it here.

export type FileKind =
  | 'image'
  | 'video'
  | 'audio'
  | 'pdf'
  | 'word'
  | 'excel'
  | 'powerpoint'
  | 'html'
  | 'csv'
  | 'markdown'
  | 'text'
  | 'archive'
  /** Every text without a kind of its own. */
  | 'code'
  /** A binary file that the phone doesn't open itself. */
  | 'file'

interface FileType {
  /** Extensions, the usual one first. */
  ends: string
  /** Decides how it is opened and labelled. */
  kind?: FileKind
  /** No text, though it has no kind. */
  binary?: true
  /** Its picture in lists of files. */
  icon?: string
  mimeType?: string
}

export const FILE_TYPES: readonly FileType[] = [
  { ends: 'png', kind: 'image', icon: 'file-png', mimeType: 'image/png' },
  { ends: 'jpg jpeg', kind: 'image', icon: 'file-jpg', mimeType: 'image/jpeg' },
  { ends: 'gif', kind: 'image', icon: 'image-alt-text', mimeType: 'image/gif' },
  { ends: 'webp', kind: 'image', icon: 'image-alt-text', mimeType: 'image/webp' },
  { ends: 'bmp avif ico tiff', kind: 'image', icon: 'image-alt-text' },
  { ends: 'heic', kind: 'image', mimeType: 'image/heic' },
  { ends: 'heif', kind: 'image', mimeType: 'image/heif' },
  { ends: 'svg', kind: 'image', icon: 'image-alt-text', mimeType: 'image/svg+xml' },
  { ends: 'mp4', kind: 'video', icon: 'video', mimeType: 'video/mp4' },
  { ends: 'mov', kind: 'video', icon: 'video', mimeType: 'video/quicktime' },
  { ends: 'm4v mkv avi', kind: 'video', icon: 'video' },
  { ends: 'webm', kind: 'video', icon: 'video', mimeType: 'video/webm' },
  { ends: 'mp3', kind: 'audio', icon: 'audio', mimeType: 'audio/mpeg' },
  { ends: 'wav', kind: 'audio', icon: 'audio', mimeType: 'audio/wav' },
  { ends: 'm4a', kind: 'audio', icon: 'audio', mimeType: 'audio/mp4' },
  { ends: 'aac flac ogg', kind: 'audio', icon: 'audio' },
  { ends: 'oga opus mp4a', kind: 'audio' },
  { ends: 'pdf', kind: 'pdf', icon: 'file-pdf', mimeType: 'application/pdf' },
  { ends: 'doc', kind: 'word', icon: 'page-text', mimeType: 'application/msword' },
  {
    ends: 'docx',
    kind: 'word',
    icon: 'page-text',
    mimeType: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  },
  { ends: 'rtf', kind: 'word', icon: 'page-text', mimeType: 'application/rtf' },
  { ends: 'pages', kind: 'word' },
  { ends: 'odt', kind: 'word', icon: 'page-text' },
  { ends: 'xls', kind: 'excel', icon: 'file-chart', mimeType: 'application/vnd.ms-excel' },
  {
    ends: 'xlsx',
    kind: 'excel',
    icon: 'file-chart',
    mimeType: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  },
  { ends: 'numbers', kind: 'excel' },
  { ends: 'ods', kind: 'excel', icon: 'file-chart' },
  { ends: 'ppt', kind: 'powerpoint', icon: 'page-text', mimeType: 'application/vnd.ms-powerpoint' },
  {
    ends: 'pptx',
    kind: 'powerpoint',
    icon: 'page-text',
    mimeType: 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  },
  { ends: 'key', kind: 'powerpoint' },
  { ends: 'odp', kind: 'powerpoint', icon: 'page-text' },
  { ends: 'html htm', kind: 'html', mimeType: 'text/html' },
  { ends: 'csv', kind: 'csv', icon: 'file-chart', mimeType: 'text/csv' },
  { ends: 'tsv', kind: 'csv', icon: 'file-chart', mimeType: 'text/tab-separated-values' },
  { ends: 'md', kind: 'markdown', icon: 'markdown', mimeType: 'text/markdown' },
  { ends: 'mdx markdown', kind: 'markdown', icon: 'markdown' },
  { ends: 'txt', kind: 'text', icon: 'file-text', mimeType: 'text/plain' },
  { ends: 'log', kind: 'text', icon: 'file-text' },
  { ends: 'text', kind: 'text' },
  { ends: 'zip', kind: 'archive', icon: 'file-zip', mimeType: 'application/zip' },
  { ends: 'tar gz tgz bz2 xz 7z rar', kind: 'archive', icon: 'file-zip' },
  { ends: 'ts mts cts', icon: 'typescript' },
  { ends: 'tsx jsx', icon: 'react' },
  { ends: 'js mjs cjs', icon: 'javascript' },
  { ends: 'json', icon: 'json', mimeType: 'application/json' },
  { ends: 'json5 jsonc', icon: 'json' },
  { ends: 'mdc', icon: 'markdown' },
  { ends: 'py pyi pyw', icon: 'phyton' },
  { ends: 'rs', icon: 'rust' },
  { ends: 'php phtml', icon: 'php' },
  { ends: 'java', icon: 'java' },
  { ends: 'c h', icon: 'c' },
  { ends: 'vue', icon: 'vue' },
  { ends: 'svelte', icon: 'svelte' },
  { ends: 'yml yaml toml ini conf cfg env', icon: 'settings-gear-1' },
  { ends: 'ics ifb vcs', icon: 'calendar-days' },
  { ends: 'sh bash zsh fish bat psm1 psd1', icon: 'console' },
  { ends: 'ps1', icon: 'console', mimeType: 'text/plain' },
  { ends: 'lock', icon: 'lock' },
  // Further texts, with the picture of any file.
  {
    ends: 'go kt kts cc cpp cxx hh hpp m mm cs rb swift dart lua cmd mk sql graphql gql css scss sass less xml astro',
  },
  { ends: 'ipynb tex srt vtt diff patch' },
  { ends: 'pyc', binary: true, icon: 'phyton' },
  {
    ends: 'bin exe dll so dylib o a class jar wasm dmg iso apk ipa ttf otf woff woff2 eot psd ai sketch fig sqlite db node epub mobi',
    binary: true,
  },
]

export const extensionsOf = ({ ends }: FileType): string[] => ends.split(' ')

const BY_EXTENSION: ReadonlyMap<string, FileType> = new Map(
  FILE_TYPES.flatMap(type => extensionsOf(type).map(extension => [extension, type] as const)),
)

/** By its extension in lower case, without the dot. */
export const fileTypeOf = (extension: string): FileType | undefined => BY_EXTENSION.get(extension)
