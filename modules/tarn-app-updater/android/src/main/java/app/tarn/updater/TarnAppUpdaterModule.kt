// Installs new versions of the app. Downloads and verifies a package, then passes it to the system's installer.
package app.tarn.updater

import android.content.Context
import android.content.Intent
import android.content.pm.PackageInfo
import android.net.Uri
import android.os.Build
import android.provider.Settings
import androidx.core.content.FileProvider
import expo.modules.kotlin.exception.Exceptions
import expo.modules.kotlin.functions.Coroutine
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition
import java.io.File
import kotlinx.coroutines.Dispatchers
import kotlinx.coroutines.withContext

private const val PROGRESS = "TarnAppUpdaterProgress"
private const val PACKAGE_TYPE = "application/vnd.android.package-archive"
/** Minimum time between two progress events. The app renders again after each. */
private const val TELL_EVERY_MS = 200

class PackageProvider : FileProvider()

class TarnAppUpdaterModule : Module() {
  private val context: Context
    get() = appContext.reactContext ?: throw Exceptions.ReactContextLost()
  private val folder: File
    get() = File(context.cacheDir, "updates")
  @Volatile private var download: PackageDownload? = null

  override fun definition() = ModuleDefinition {
    Name("TarnAppUpdater")

    Events(PROGRESS)

    AsyncFunction("getAppVersion") {
      val installed = context.packageManager.getPackageInfo(context.packageName, 0)
      mapOf("versionName" to installed.versionName, "buildNumber" to buildNumber(installed))
    }

    // Runs on a thread for I/O. By default, the functions of all modules share one thread, which the download would
    // block.
    AsyncFunction("downloadAndVerifyApk") Coroutine { url: String, name: String, sha256: String, size: Double ->
      withContext(Dispatchers.IO) {
        mapOf("path" to bring(ExpectedPackage(url, sha256, size.toLong()), File(name).name).path)
      }
    }

    AsyncFunction("cancelDownload") {
      download?.cancel()
    }

    AsyncFunction("canRequestPackageInstalls") {
      isAllowed()
    }

    AsyncFunction("openInstallPermissionSettings") {
      open(Intent(Settings.ACTION_MANAGE_UNKNOWN_APP_SOURCES, Uri.parse("package:${context.packageName}")))
    }

    AsyncFunction("installApk") { path: String ->
      if (!File(path).exists()) {
        // The system's installer would only report that it can't read the package.
        mapOf("status" to "gone")
      } else if (isAllowed()) {
        val address = FileProvider.getUriForFile(context, "${context.packageName}.updates", File(path))
        open(
          Intent(Intent.ACTION_VIEW)
            .setDataAndType(address, PACKAGE_TYPE)
            .addFlags(Intent.FLAG_GRANT_READ_URI_PERMISSION)
        )
        mapOf("status" to "started")
      } else {
        mapOf("status" to "needs_permission")
      }
    }
  }

  private fun bring(expected: ExpectedPackage, name: String): File {
    val file = File(folder, name)
    val running = PackageDownload(expected, file)
    // Some Android versions end the app when the user allows it to install packages. After the restart, the package is
    // already there.
    if (running.isThere()) return file
    // Only the newest package is needed. Android may also clear this folder when the phone runs out of space.
    folder.deleteRecursively()
    download = running
    var told = 0L
    return running.run { received ->
      val now = System.currentTimeMillis()
      if (now - told >= TELL_EVERY_MS) {
        told = now
        sendEvent(PROGRESS, progress(received, expected.size))
      }
    }
  }

  private fun isAllowed() =
    Build.VERSION.SDK_INT < Build.VERSION_CODES.O || context.packageManager.canRequestPackageInstalls()

  private fun open(intent: Intent): Boolean {
    context.startActivity(intent.addFlags(Intent.FLAG_ACTIVITY_NEW_TASK))
    return true
  }
}

private fun progress(received: Long, size: Long): Map<String, Any> =
  mapOf(
    "receivedBytes" to received.toDouble(),
    "totalBytes" to size.toDouble(),
    "progress" to if (size > 0) received.toDouble() / size else -1.0
  )

private fun buildNumber(installed: PackageInfo): Double =
  if (Build.VERSION.SDK_INT >= Build.VERSION_CODES.P) installed.longVersionCode.toDouble()
  else @Suppress("DEPRECATION") installed.versionCode.toDouble()
