// The bundler turns an imported PNG file into a source for image views.
declare module '*.png' {
  const source: import('react-native').ImageSourcePropType
  export default source
}
