// The bundler turns an imported picture into a source for image views.
declare module '*.png' {
  const source: import('react-native').ImageSourcePropType
  export default source
}
