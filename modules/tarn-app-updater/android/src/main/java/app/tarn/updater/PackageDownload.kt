// Downloads a package of the app. If its size or hash isn't the expected one, the file is deleted immediately.
package app.tarn.updater

import java.io.File
import java.io.IOException
import java.net.HttpURLConnection
import java.net.URL
import java.security.MessageDigest

private const val PATIENCE_MS = 30_000
private const val PIECE = 64 * 1024

class ExpectedPackage(val url: String, val sha256: String, val size: Long)

class PackageDownload(private val expected: ExpectedPackage, private val file: File) {
  @Volatile private var isCancelled = false

  fun cancel() {
    isCancelled = true
  }

  /** Whether the package has already been downloaded, by this run of the app or an earlier one. */
  fun isThere(): Boolean {
    if (!file.isFile || file.length() != expected.size) return false
    val hash = MessageDigest.getInstance("SHA-256")
    val piece = ByteArray(PIECE)
    file.inputStream().use { source ->
      while (true) {
        val length = source.read(piece)
        if (length < 0) break
        hash.update(piece, 0, length)
      }
    }
    return hex(hash) == expected.sha256
  }

  fun run(told: (received: Long) -> Unit): File {
    val address = URL(expected.url)
    if (address.protocol != "https") throw IOException("Updates are downloaded over HTTPS only")
    file.parentFile?.mkdirs()
    val connection = address.openConnection() as HttpURLConnection
    connection.connectTimeout = PATIENCE_MS
    connection.readTimeout = PATIENCE_MS
    try {
      if (connection.responseCode != HttpURLConnection.HTTP_OK) {
        throw IOException("HTTP ${connection.responseCode} from ${expected.url}")
      }
      if (receive(connection, told) != expected.sha256) {
        throw IOException("The downloaded update doesn't match the release")
      }
      return file
    } catch (failure: IOException) {
      file.delete()
      throw failure
    } finally {
      connection.disconnect()
    }
  }

  private fun receive(connection: HttpURLConnection, told: (Long) -> Unit): String {
    val hash = MessageDigest.getInstance("SHA-256")
    val piece = ByteArray(PIECE)
    var received = 0L
    connection.inputStream.use { source ->
      file.outputStream().use { target ->
        while (true) {
          if (isCancelled) throw IOException("Download cancelled")
          val length = source.read(piece)
          if (length < 0) break
          received += length
          // Stop here, because a package that is larger than the signed size could fill the phone's storage before its
          // hash is checked.
          if (expected.size in 1 until received) throw IOException("The downloaded update is larger than the release")
          hash.update(piece, 0, length)
          target.write(piece, 0, length)
          told(received)
        }
      }
    }
    if (expected.size > 0 && received != expected.size) {
      throw IOException("The downloaded update is smaller than the release")
    }
    return hex(hash)
  }
}

private fun hex(hash: MessageDigest) = hash.digest().joinToString("") { byte -> "%02x".format(byte) }
