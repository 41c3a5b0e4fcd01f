// Reads QR codes from camera images and photos.
package app.tarn.qrscanner

import android.content.Context
import android.net.Uri
import com.google.mlkit.vision.barcode.BarcodeScanner
import com.google.mlkit.vision.barcode.BarcodeScannerOptions
import com.google.mlkit.vision.barcode.BarcodeScanning
import com.google.mlkit.vision.barcode.common.Barcode
import com.google.mlkit.vision.common.InputImage
import java.io.IOException

fun codeReader(): BarcodeScanner =
  BarcodeScanning.getClient(
    BarcodeScannerOptions.Builder().setBarcodeFormats(Barcode.FORMAT_QR_CODE).build()
  )

fun List<Barcode>.text(): String? = firstNotNullOfOrNull { code -> code.rawValue?.ifBlank { null } }

/** Calls `done` with the text of the code, or with null if the photo contains none or can't be read. */
fun BarcodeScanner.readPhoto(context: Context, photo: Uri, done: (String?) -> Unit) {
  val image = try {
    InputImage.fromFilePath(context, photo)
  } catch (unreadable: IOException) {
    return done(null)
  }
  process(image)
    .addOnSuccessListener { codes -> done(codes.text()) }
    .addOnFailureListener { done(null) }
}
