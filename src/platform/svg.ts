// Small drawings: icons, faces, marks. What needs more of SVG than these shapes takes it from the library.
export { Circle, Ellipse, G, Line, Path, Polygon, Polyline, Rect, Svg } from 'react-native-svg'
