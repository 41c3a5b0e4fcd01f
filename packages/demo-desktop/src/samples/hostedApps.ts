// Sample apps that can be connected through the user's account, with every kind of sign-in.

interface Toolkit {
  /**
   * `credentialFormOfApp` looks up forms by this exact string, so a renamed slug also needs its
   * key in `credentialForms` renamed. Otherwise the app gets a form without fields.
   */
  slug: string
  name: string
  description: string
  /**
   * A list, although a sample has exactly one entry: the mapping below wraps the row's single
   * category in an array.
   */
  categories: string[]
  /**
   * In the rows below, `credentials` occurs exactly for the two apps that have an entry in
   * `credentialForms`, Harbour Watch and Shopify. Keep both places in step when an app changes its
   * kind of sign-in.
   */
  signIn: 'none' | 'managed' | 'credentials' | 'setup'
  toolsCount: number
}

interface ConnectField {
  name: string
  label: string
  description?: string
  /**
   * Independent of `required`: Shopify's shop address is required but not secret, while its token
   * is both.
   */
  secret: boolean
  required: boolean
}

/**
 * Cells are told apart by position alone. The first four are all strings, so swapping two of them
 * still compiles. The last cell may be left out, which means `managed`.
 */
const rows: readonly (readonly [
  slug: string,
  name: string,
  description: string,
  category: string,
  toolsCount: number,
  signIn?: Toolkit['signIn'],
])[] = [
  ['gmail', 'Gmail', 'Read, search, write and label your mail.', 'Email', 23],
  ['github', 'GitHub', 'Repositories, issues, pull requests and reviews.', 'Developer Tools', 61],
  ['calendar', 'Calendar', 'Reads and writes your appointments.', 'Calendar', 12],
  ['teams', 'Microsoft Teams', 'Search, read and post in your teams.', 'Team Chat', 34],
  ['google_drive', 'Google Drive', 'Find, read and share files.', 'File Management & Storage', 19],
  ['evernote', 'Evernote', 'Search, read and write notes.', 'Notes', 17],
  [
    'tide_tables',
    'Tide Tables',
    'High and low water of every harbour, for a year ahead.',
    'Places & Weather',
    4,
    'none',
  ],
  ['outlook', 'Outlook', 'Mail, contacts and calendar of your work account.', 'Email', 28],
  ['google_sheets', 'Google Sheets', 'Read and fill in spreadsheets.', 'Spreadsheets', 21],
  ['asana', 'Asana', 'Tasks and projects of your team.', 'Project Management', 26],
  ['trello', 'Trello', 'Boards, lists and cards.', 'Task Management', 22],
  ['figma', 'Figma', 'Read designs, comments and components.', 'Images & Design', 14],
  ['discord', 'Discord', 'Read and post in your servers.', 'Team Chat', 18],
  ['zoom', 'Zoom', 'Plan meetings and read their notes.', 'Video Conferencing', 11],
  ['airtable', 'Airtable', 'Bases, tables and records.', 'Databases', 16],
  [
    'harbour_watch',
    'Harbour Watch',
    'Which ships are near, and where they are going.',
    'Analytics',
    7,
    'credentials',
  ],
  ['hubspot', 'HubSpot', 'Contacts, companies and deals.', 'CRM', 39],
  ['shopify', 'Shopify', 'Orders, products and customers.', 'Ecommerce', 31, 'credentials'],
  ['mailchimp', 'Mailchimp', 'Audiences and newsletters.', 'Email Newsletters', 15],
  ['youtube', 'YouTube', 'Search videos and read their transcripts.', 'Video & Audio', 13],
  ['spotify', 'Spotify', 'Search music and manage playlists.', 'Audio & Speech', 12],
  ['quickbooks', 'QuickBooks', 'Invoices, bills and reports.', 'Accounting', 20],
  ['salesforce', 'Salesforce', 'Accounts, leads and reports.', 'CRM', 44, 'setup'],
  [
    'paper_search',
    'Paper Search',
    'Finds scientific papers and reads their abstracts.',
    'Web Search & Research',
    5,
    'none',
  ],
]

/**
 * The default in the parameter list fills in a missing sixth cell. The Gmail row has five cells
 * and becomes `signIn: 'managed'`, `categories: ['Email']` and `toolsCount: 23`, while Shopify
 * keeps its own `credentials`. This runs once when the module loads and keeps the order of the
 * rows.
 */
export const sampleHostedApps: readonly Toolkit[] = rows.map(
  ([slug, name, description, category, toolsCount, signIn = 'managed']) => ({
    slug,
    name,
    description,
    categories: [category],
    signIn,
    toolsCount,
  }),
)

/**
 * Keyed by app slug. Each entry here has a `helpUrl`, unlike the fallback in
 * `credentialFormOfApp`.
 */
const credentialForms: Readonly<Record<string, { fields: ConnectField[]; helpUrl: string }>> = {
  harbour_watch: {
    fields: [
      {
        name: 'apiKey',
        label: 'API key',
        description: 'At least eight letters or digits. Any will work in this demo.',
        secret: true,
        required: true,
      },
      { name: 'harbour', label: 'Harbour', secret: false, required: false },
    ],
    helpUrl: 'https://harbour-watch.example.com/keys',
  },
  shopify: {
    fields: [
      { name: 'shop', label: 'Shop address', secret: false, required: true },
      { name: 'token', label: 'Access token', secret: true, required: true },
    ],
    helpUrl: 'https://shop.example.com/help/tokens',
  },
}

/**
 * An app without an entry, such as `gmail`, gets an empty field list and no `helpUrl`, so callers
 * must cope with a missing link. Known apps get the shared object itself, not a copy.
 */
export const credentialFormOfApp = (appSlug: string) => credentialForms[appSlug] ?? { fields: [] }
