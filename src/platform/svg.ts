// Basic shapes for small drawings, such as icons and faces. Drawings that need other SVG features use the library
// directly.
export { Circle, Ellipse, G, Line, Path, Polygon, Polyline, Rect, Svg } from 'react-native-svg'
