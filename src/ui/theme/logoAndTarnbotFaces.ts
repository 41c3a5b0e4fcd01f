// Shapes and colors of the app's logo and of the Tarnbots' faces.

export const TARN_LOGO_VIEW_BOX = '-47.5 -47.5 95 95'
export const TARN_BRAND_CORAL = '#ff5e4b'
export const TARN_BRAND_CORAL_FOLD = '#d63d2b'

// The four blades of the pinwheel, clockwise from the top left. Each blade is the previous one, turned by 90 degrees
// around the center.
const BLADE_SVG_PATHS = [
  'M-5.5 -47.5A6 6 0 0 1 0.5 -41.5L0.5 -7.45A3.5 3.5 0 0 1 -5.475 -4.975L-37.757 -37.257A6 6 0 0 1 -33.515 -47.5Z',
  'M47.5 -5.5A6 6 0 0 1 41.5 0.5L7.45 0.5A3.5 3.5 0 0 1 4.975 -5.475L37.257 -37.757A6 6 0 0 1 47.5 -33.515Z',
  'M5.5 47.5A6 6 0 0 1 -0.5 41.5L-0.5 7.45A3.5 3.5 0 0 1 5.475 4.975L37.757 37.257A6 6 0 0 1 33.515 47.5Z',
  'M-47.5 5.5A6 6 0 0 1 -41.5 -0.5L-7.45 -0.5A3.5 3.5 0 0 1 -4.975 5.475L-37.257 37.757A6 6 0 0 1 -47.5 33.515Z',
]

export const TARN_LOGO_PATH = BLADE_SVG_PATHS.join('')

/** The folded half of each blade, in the same order as `BLADE_SVG_PATHS`. It is drawn in `TARN_BRAND_CORAL_FOLD`. */
export const TARN_LOGO_FOLD_PATHS: readonly string[] = [
  'M-23.75 -23.25L-1.257 -45.743A6 6 0 0 1 0.5 -41.5L0.5 -7.45A3.5 3.5 0 0 1 -5.475 -4.975Z',
  'M23.25 -23.75L45.743 -1.257A6 6 0 0 1 41.5 0.5L7.45 0.5A3.5 3.5 0 0 1 4.975 -5.475Z',
  'M23.75 23.25L1.257 45.743A6 6 0 0 1 -0.5 41.5L-0.5 7.45A3.5 3.5 0 0 1 5.475 4.975Z',
  'M-23.25 23.75L-45.743 1.257A6 6 0 0 1 -41.5 -0.5L-7.45 -0.5A3.5 3.5 0 0 1 -4.975 5.475Z',
]

export const TARNBOT_COMPANION_TONES = {
  tarn: { body: '#5a873b' },
  jade: { body: '#3e856a' },
  olive: { body: '#7a8536' },
  ochre: { body: '#b2833a' },
  stone: { body: '#857f77' },
  slate: { body: '#577689' },
  lake: { body: '#3f8584' },
  plum: { body: '#7b6a8d' },
  clay: { body: '#a8665c' },
  rust: { body: '#b0683a' },
} as const

export const TARNBOT_COMPANION_EYE = '#fbfaf6'

// Both leaves start and end at the tip of the stem.
export const TARNBOT_COMPANION_LEAF_LEFT = 'M0 0C-1.2 -4.6 -6.6 -8.2 -12.6 -7.4C-10.4 -2.4 -5 0.6 0 0Z'
export const TARNBOT_COMPANION_LEAF_RIGHT = 'M0 0C1.4 -5.4 7.8 -9.6 14.8 -8.6C12.2 -2.8 5.8 0.8 0 0Z'
