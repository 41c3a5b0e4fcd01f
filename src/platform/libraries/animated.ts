// In a browser this stands for the library's list of what moves (metro.config.cjs). The router moves one plain view in
// the first frame, and that would run the code of all lists and pictures.
import Motion from 'react-native-web/dist/vendor/react-native/Animated/AnimatedImplementation'
import FlatList from 'react-native-web/dist/vendor/react-native/Animated/components/AnimatedFlatList'
import Image from 'react-native-web/dist/vendor/react-native/Animated/components/AnimatedImage'
import ScrollView from 'react-native-web/dist/vendor/react-native/Animated/components/AnimatedScrollView'
import SectionList from 'react-native-web/dist/vendor/react-native/Animated/components/AnimatedSectionList'
import Text from 'react-native-web/dist/vendor/react-native/Animated/components/AnimatedText'
import View from 'react-native-web/dist/vendor/react-native/Animated/components/AnimatedView'

export default {
  ...Motion,
  View,
  get Text() {
    return Text
  },
  get ScrollView() {
    return ScrollView
  },
  get Image() {
    return Image
  },
  get FlatList() {
    return FlatList
  },
  get SectionList() {
    return SectionList
  },
}
