"""workbook.py FOLDER OUT.xls: a sheet of each NAME.txt in the folder, whose cells are parted by "|"."""
import pathlib
import re
import sys

import xlwt


def value(text):
    if text in ("TRUE", "FALSE"):
        return text == "TRUE"
    return float(text) if re.fullmatch(r"\d+(\.\d+)?", text) else text


book = xlwt.Workbook()
for source in sorted(pathlib.Path(sys.argv[1]).glob("*.txt")):
    sheet = book.add_sheet(source.stem)
    for row, line in enumerate(source.read_text("utf-8").splitlines()):
        for column, text in enumerate(line.split("|")):
            if text:
                sheet.write(row, column, value(text))
book.save(sys.argv[2])
