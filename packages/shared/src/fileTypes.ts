// Everything that the product knows about file types, by file extension. All code that shows, opens, names or sends
// files uses this table.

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
  /** Text files without a more specific kind. */
  | 'code'
  /** Binary files that the phone can't open itself. */
  | 'file'

interface FileType {
  /** Extensions separated by spaces, the most common one first. */
  extensions: string
  /**
   * Determines how the file is opened and labeled. Without a kind, the file counts as "code" or, if it is binary, as
   * "file", unless its MIME type is more specific.
   */
  kind?: FileKind
  /** Marks a binary file that has no `kind`, because it would otherwise count as text. */
  binary?: true
  /** The file's icon in lists. */
  icon?: string
  mimeType?: string
}

export const FILE_TYPES: readonly FileType[] = [
  { extensions: 'png', kind: 'image', icon: 'file-png', mimeType: 'image/png' },
  { extensions: 'jpg jpeg', kind: 'image', icon: 'file-jpg', mimeType: 'image/jpeg' },
  { extensions: 'gif', kind: 'image', icon: 'image-alt-text', mimeType: 'image/gif' },
  { extensions: 'webp', kind: 'image', icon: 'image-alt-text', mimeType: 'image/webp' },
  { extensions: 'bmp avif ico tiff', kind: 'image', icon: 'image-alt-text' },
  { extensions: 'heic', kind: 'image', mimeType: 'image/heic' },
  { extensions: 'heif', kind: 'image', mimeType: 'image/heif' },
  { extensions: 'svg', kind: 'image', icon: 'image-alt-text', mimeType: 'image/svg+xml' },
  { extensions: 'mp4', kind: 'video', icon: 'video', mimeType: 'video/mp4' },
  { extensions: 'mov', kind: 'video', icon: 'video', mimeType: 'video/quicktime' },
  { extensions: 'm4v mkv avi', kind: 'video', icon: 'video' },
  { extensions: 'webm', kind: 'video', icon: 'video', mimeType: 'video/webm' },
  { extensions: 'mp3', kind: 'audio', icon: 'audio', mimeType: 'audio/mpeg' },
  { extensions: 'wav', kind: 'audio', icon: 'audio', mimeType: 'audio/wav' },
  { extensions: 'm4a', kind: 'audio', icon: 'audio', mimeType: 'audio/mp4' },
  { extensions: 'aac flac ogg', kind: 'audio', icon: 'audio' },
  { extensions: 'oga opus mp4a', kind: 'audio' },
  { extensions: 'pdf', kind: 'pdf', icon: 'file-pdf', mimeType: 'application/pdf' },
  { extensions: 'doc', kind: 'word', icon: 'page-text', mimeType: 'application/msword' },
  {
    extensions: 'docx',
    kind: 'word',
    icon: 'page-text',
    mimeType: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  },
  { extensions: 'rtf', kind: 'word', icon: 'page-text', mimeType: 'application/rtf' },
  { extensions: 'pages', kind: 'word' },
  { extensions: 'odt', kind: 'word', icon: 'page-text' },
  { extensions: 'xls', kind: 'excel', icon: 'file-chart', mimeType: 'application/vnd.ms-excel' },
  {
    extensions: 'xlsx',
    kind: 'excel',
    icon: 'file-chart',
    mimeType: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  },
  { extensions: 'numbers', kind: 'excel' },
  { extensions: 'ods', kind: 'excel', icon: 'file-chart' },
  { extensions: 'ppt', kind: 'powerpoint', icon: 'page-text', mimeType: 'application/vnd.ms-powerpoint' },
  {
    extensions: 'pptx',
    kind: 'powerpoint',
    icon: 'page-text',
    mimeType: 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  },
  { extensions: 'key', kind: 'powerpoint' },
  { extensions: 'odp', kind: 'powerpoint', icon: 'page-text' },
  { extensions: 'html htm', kind: 'html', mimeType: 'text/html' },
  { extensions: 'csv', kind: 'csv', icon: 'file-chart', mimeType: 'text/csv' },
  { extensions: 'tsv', kind: 'csv', icon: 'file-chart', mimeType: 'text/tab-separated-values' },
  { extensions: 'md', kind: 'markdown', icon: 'markdown', mimeType: 'text/markdown' },
  { extensions: 'mdx markdown', kind: 'markdown', icon: 'markdown' },
  { extensions: 'txt', kind: 'text', icon: 'file-text', mimeType: 'text/plain' },
  { extensions: 'log', kind: 'text', icon: 'file-text' },
  { extensions: 'text', kind: 'text' },
  { extensions: 'zip', kind: 'archive', icon: 'file-zip', mimeType: 'application/zip' },
  { extensions: 'tar gz tgz bz2 xz 7z rar', kind: 'archive', icon: 'file-zip' },
  { extensions: 'ts mts cts', icon: 'typescript' },
  { extensions: 'tsx jsx', icon: 'react' },
  { extensions: 'js mjs cjs', icon: 'javascript' },
  { extensions: 'json', icon: 'json', mimeType: 'application/json' },
  { extensions: 'json5 jsonc', icon: 'json' },
  { extensions: 'mdc', icon: 'markdown' },
  { extensions: 'py pyi pyw', icon: 'phyton' },
  { extensions: 'rs', icon: 'rust' },
  { extensions: 'php phtml', icon: 'php' },
  { extensions: 'java', icon: 'java' },
  { extensions: 'c h', icon: 'c' },
  { extensions: 'vue', icon: 'vue' },
  { extensions: 'svelte', icon: 'svelte' },
  { extensions: 'yml yaml toml ini conf cfg env', icon: 'settings-gear-1' },
  { extensions: 'ics ifb vcs', icon: 'calendar-days' },
  { extensions: 'sh bash zsh fish bat psm1 psd1', icon: 'console' },
  { extensions: 'ps1', icon: 'console', mimeType: 'text/plain' },
  { extensions: 'lock', icon: 'lock' },
  // Other text files, with the default icon.
  {
    extensions:
      'go kt kts cc cpp cxx hh hpp m mm cs rb swift dart lua cmd mk sql graphql gql css scss sass less xml astro',
  },
  { extensions: 'ipynb tex srt vtt diff patch' },
  { extensions: 'pyc', binary: true, icon: 'phyton' },
  {
    extensions:
      'bin exe dll so dylib o a class jar wasm dmg iso apk ipa ttf otf woff woff2 eot psd ai sketch fig sqlite db node epub mobi',
    binary: true,
  },
]

export const extensionsOf = ({ extensions }: FileType): string[] => extensions.split(' ')

const BY_EXTENSION: ReadonlyMap<string, FileType> = new Map(
  FILE_TYPES.flatMap(type => extensionsOf(type).map(extension => [extension, type] as const)),
)

/** Takes the extension in lower case, without the dot. */
export const fileTypeOf = (extension: string): FileType | undefined => BY_EXTENSION.get(extension)
