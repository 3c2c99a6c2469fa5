; Sums and products.
(in-package :maxima)

; The letter of {k, {5, 7}} goes through that list.
(defun iterated (f ranges-and-options one all)
  (let ((ranges (remove-if (lambda (r) (is-call r 'rule)) ranges-and-options)))
    (unless ranges (refuse "range"))
    (with-options (remove-if-not (lambda (r) (is-call r 'rule)) ranges-and-options)
      (dolist (range (from-inside ranges) f)
        (unless (is-list range) (refuse "range"))
        (let* ((bounds (cddr range)) (from (if (cdr bounds) (car bounds) 1)) (to (if (cdr bounds) (cadr bounds) (car bounds))) (k (letter (cadr range))))
          (unless to (refuse "range"))
          (when (and (variables-in to) (part-with f k (function-of '|Subscript|))) (refuse "unset" (from-maxima to))) ; how many x_i there are
          ; The ends don't see the letter of the sum: that of n up to n has n terms.
          (let ((inner (if (freeof k (make-list-of (cddr range))) k (letter-for (list range)))) (step (caddr bounds)))
            (setq f (cond ((and (is-list to) (not (cdr bounds))) (funcall all (mapcar (lambda (entry) (plain (maxima-substitute entry k f))) (cdr to))))
                          (step (funcall one (maxima-substitute (plus from (times step inner)) k f) inner 0
                                         (if (member to '($inf $minf)) '$inf (call-of '$floor (divided (difference to from) step)))))
                          (t (funcall one (maxima-substitute inner k f) inner from to))))))))))

(define |Sum| (f &rest ranges) (iterated f ranges 'sum-of 'sum-of-all))
(define |Product| (f &rest ranges) (iterated f ranges 'product-of 'product-of-all))

(defun terms-of (f k from to) (loop for i from from to to collect (plain (maxima-substitute i k f))))

; Lists of one length belong together, as in a product: with n = {1, 2, 3}, the sum of k/n up to n is one for each n.
(defun for-each-entry (value f k from to)
  (let* ((given (list f from to)) (lists (remove-if-not 'is-list given))
         (taken (if (cdr (remove-duplicates lists :key 'length)) (last lists) lists)))
    (make-list-of
      (apply 'mapcar (lambda (f from to) (funcall value f k from to))
             (mapcar (lambda (part) (if (member part taken) (cdr part) (make-list (length (cdar taken)) :initial-element part))) given)))))

(defun sum-of (f k from to)
  (cond ((or (is-list from) (is-list to)) (for-each-entry 'sum-of f k from to))
        ((and (integerp from) (integerp to) (< (- to from) 5000)) (sum-of-all (terms-of f k from to)))
        ((and (integerp from) (eq to '$inf)) (infinite-sum f k from))
        ((eq from '$minf)
         (let ((back (maxima-substitute (times -1 k) k f)))
           (if (eq to '$inf) (plus (infinite-sum f k 0) (infinite-sum back k 1)) (sum-of back k (times -1 to) '$inf))))
        ((and (eq to '$inf) (variables-in from)) (infinite-sum (maxima-substitute (plus k from) k f) k 0))
        (t (let* ((n (if (integerp to) (variable-of '|place of it|) to)) (value (closed-sum f k from n)))
             (unless (and value (is-sum-for-all value f k from n '+)) (refuse "unsure"))
             (from-maxima value) ; refuses harmonic numbers, which would be added up term by term
             (mapc 'be-whole (variables-in (make-list-of (list from to)))) ; so that (-1)^(2 m) is 1
             (with-first-places (resimplify (maxima-substitute to n value)) 'sum-of f k from to)))))

(defun closed-sum (f k from to)
  (or (closed-sum-of-all f k from to)
      (let ((terms ($expand f)))
        (when (is-call terms 'mplus)
          (let ((sums (mapcar (lambda (term) (closed-sum-of-all term k from to)) (cdr terms))))
            (and (notany 'null sums) (simplest (sum-of-all sums) :deep t)))))))
; Maxima writes the sum of k e^(-k/10) with e^(1/10), e^(2/10) and all others up to e^2: a letter in place of 1/10 keeps them together.
(defun closed-sum-of-all (f k from to)
  (let* ((rate (rate-in f k)) (size (and rate (call-of 'mabs rate))) (letter (and rate (letter-for (list rate))))
         (whole (and rate (sum-by-maxima (resimplify (put-letter rate (times (divided rate size) letter) f)) k from to))))
    (if whole (maxima-substitute size letter whole) (sum-by-maxima f k from to))))
(defun rate-in (e k)
  (cond ((or (atom e) (freeof k e)) nil)
        ((and (is-call e 'mexpt) (freeof k (cadr e)) (is-call (caddr e) 'mtimes) (is-call (cadr (caddr e)) 'rat)) (cadr (caddr e)))
        (t (some (lambda (part) (rate-in part k)) (cdr e)))))
(defun sum-by-maxima (f k from to)
  (need "simplify_sum")
  (let* ((*is-generic* t) ($gamma_expand t) ; 1/n! from 2 on: e - 2
         (value (in-time (or (let ((v (attempted '$simplify_sum (list '(%sum simp) f k from to)))) (and v (not (has-noun v '%sum)) v))
                             (let (($simpsum t)) (let ((v (attempted '$nusum f k from to))) (and v (not (has-noun v '%sum)) v)))))))
    (and value (simplest (with-plain-powers (plain value)) :deep t))))

; (1/q)^n is q^-n, for whole n, and the sine of n times the angle of cos(x) + i sin(x) that of n x.
(defun with-plain-powers (e)
  (by-rule (lambda (e)
             (cond ((and (is-call e '%atan2 '$atan2) (is-call (cadr e) '%sin) (alike1 (caddr e) (call-of '%cos (cadadr e)))) (cadadr e))
                   ((and (is-call e 'mexpt) (is-call (cadr e) 'mexpt) (integerp (caddr (cadr e))))
                    (raised (with-plain-powers (cadr (cadr e))) (times (caddr (cadr e)) (caddr e))))))
           e))

(defun is-sum-for-all (value f k from to operation)
  (or (is-sum value f k from to operation nil)
      (ask-for-signs (make-list-of (list f from to)) k (lambda () (is-sum value f k from to operation t)))))
; With numbers for the bounds, term by term: from 2 to n - 1 there are some, also where it is said as from m.
(defun is-sum (value f k from to operation only-positive &aux (least (if (integerp from) (max from 0) 0)))
  (if-always tell
    (dolist (size '(3 4 7))
      (at-points (other-letters k f from to) (if only-positive 2 8)
        (lambda ()
          (dolist (bound (variables-in from)) (setf (get bound 'point) 2d0))
          (dolist (bound (variables-in to)) (setf (get bound 'point) (float (+ least size) 1d0)))
          (let* ((a (real-at from)) (b (real-at to)) (at (number-at value))
                 (terms (and a b (< (- b a) 5000)
                             (loop for i from (round a) to (round b) collect (with-value (k (float i 1d0)) (number-at f))))))
            (when (and at terms (notany 'null terms))
              (tell (is-near at (apply operation terms) 1d-7 (if (eq operation '+) (reduce '+ terms :key 'abs) 0))))))
        only-positive))))

; That of (-1)^k k binomial(n, k) up to n is 0, but for n = 1. That of nothing is 0, too.
(defun with-first-places (value one f k from to &aux (n (variables-in to)))
  (when (and (integerp from) n (null (cdr n)))
    (flet ((is-other (place)
             (let ((last (maxima-substitute place (car n) to)) (there (attempt (plain (maxima-substitute place (car n) value)))))
               (and there (integerp last) (<= (1- from) last) (with-value ((car n) (float place 1d0)) (every 'holds *assumptions*))
                    (eq (compare-values there (unless-refused (funcall one (maxima-substitute place (car n) f) k from last))) 'no)))))
      (let ((others (loop for place from (max (1- from) 0) repeat 4 when (is-other place) collect (difference (car n) place))))
        (when others (note "others-where" (from-maxima (product-of-all others)))))))
  value)

; Numbers before it and letters beside k are a factor of the whole sum.
(defun infinite-sum (f k from)
  (let* ((factor (product-of-all (remove-if-not (lambda (part) (and (freeof k part) (or (is-rational part) (has-variables part)))) (factors-in f))))
         (rest (if (eql f 0) 0 (divided f factor))) (letters (other-letters k rest)))
    (flet ((sure (value) (and value (is-infinite-sum value rest k from letters) value)))
      (if letters (for-most-sums (times factor (or (sure (closed-sum rest k from '$inf)) (sure (rest-of-sum rest k from)) (sure (sum-without-first rest k from)) (refuse "unsure"))) f k from)
          (times factor (infinite-sum-of-numbers rest k from))))))
; That of binomial(n, 2 k) is 2^(n - 1), but for n = 0.
(defun for-most-sums (value f k from)
  (for-letters-of-parts value f k
    (lambda () (multiple-value-bind (number is-sure) (number-of-sum f k from) (is-other-number value number is-sure)))))
; That of (-1)^k x^(2 k)/(2 k)! is cos(x) from 0 on, and cos(x) - 1 from 1 on.
(defun sum-without-first (f k from)
  (let ((whole (and (> from 0) (closed-sum f k 0 '$inf)))) (and whole (attempt (difference whole (sum-of-all (terms-of f k 0 (1- from))))))))
(defun infinite-sum-of-numbers (f k from &aux (*doubt* 0d0))
  (multiple-value-bind (number is-sure) (number-of-sum f k from)
    (when (eq number 'diverges) (refuse "diverges"))
    (flet ((fitting (value)
             (and value number (not (has-noun value '%sum)) (number-at value) (is-near (number-at value) number (if is-sure 1d-8 1d-5)) (can-be-shown value) (without-needless-i value))))
      (cond ((in-time (or (fitting (rest-of-sum f k from)) (fitting (closed-sum f k from '$inf)))))
            ((and number (recognised number is-sure)))
            (is-sure (note "decimals") (setq *has-decimals* t) (in-sure-digits number))
            (t (refuse "unsure"))))))

; Near a large number there is always such a fraction.
(defun recognised (number is-sure)
  (when (and is-sure (realp number))
    (dolist (constant (list 1 '$%e '$%pi (raised '$%pi 2) (raised '$%e -1) (call-of '%log 2) (raised '$%pi 4)))
      (let* ((ratio (/ number (number-at constant))) (fraction (fraction-from (fraction-of (/ (fround (* ratio 5040)) 5040)))))
        (when (and (< 0 (abs (numerator fraction)) 10000000) (is-near ratio fraction 1d-12)) (return (times (number-of fraction) constant)))))))

; What is left of the sum up to n where all that depends on n is gone, as of q^k where |q| < 1.
(defun rest-of-sum (f k from)
  (let* ((n (variable-of '|place of it|)) (whole (closed-sum f k from n)) (terms (and whole ($expand whole))))
    (and whole (simplest (sum-of-all (remove-if (lambda (term) (involves term n)) (terms-in terms)))))))
(defun is-infinite-sum (value f k from letters &aux (diverges nil))
  (flet ((number () (multiple-value-bind (number is-sure) (number-of-sum f k from)
                      (if (eq number 'diverges) (progn (setq diverges t) nil) (and is-sure number)))))
    (when (if-always tell
            (at-points letters 40 (lambda () (let ((at (number-at value)) (number (number))) (when (and at number) (tell (is-near at number 1d-6)))))))
      (unless diverges (at-points letters 2 (lambda () (some-turns-away letters #'number 300)))) ; that of x^n/3^n has a value up to 3
      (when diverges (note "convergent"))
      t)))

(defun number-of-sum (f k from) (number-by-parts (lambda (f) (number-of-real-sum f k from)) f))
(defun number-of-real-sum (f k from)
  (let* ((term (lambda (i) (with-value (k (float i 1d0)) (real-at f))))
         (far (mapcar (lambda (i) (largest-of-terms term (+ from i))) '(1000 10000 100000))))
    (cond ((grows-beyond-numbers term (max from 1)) 'diverges)
          ((and (notany 'null far) (> (third far) 0)
                (or (>= (/ (third far) (+ from 100000)) (* 0.998d0 (/ (second far) (+ from 10000))))
                    (and (>= (third far) (* 0.9d0 (second far))) (>= (second far) (* 0.9d0 (first far))) (is-of-one-sign term from))))
           ; The terms e^(-n/10^6) have yet to fall: their sum is finite, but not found in numbers.
           (if (loop for (near beyond) on (cons (third far) (mapcar (lambda (i) (largest-of-terms term i)) (list (expt 10 15) (expt 10 20))))
                     thereis (and near beyond (< beyond (* 0.9d0 near)))) nil 'diverges))
          (t (let* ((is-sample (other-letters k f)) ; of many places for x, those are left out that take seconds
                    (sum 0d0) (sums nil) (sizes nil) (gone (position-if (lambda (size) (and size (< size 1d-20))) far :end (if is-sample 2 3)))) ; those of 0.9^n cos(n/5) are, from 1000 on
               (loop for i from 0 to (if gone (* 1000 (expt 10 gone)) 340) ; sin(n/3)/n^2 has its limit in 40 sums far out, not in the first ones
                     do (let ((v (funcall term (+ from i))))
                          (unless v (return-from number-of-real-sum nil))
                          (incf sum v) (push sum sums) (push (abs v) sizes))
                        (when (>= i 40)
                          (cond ((and (/= sum 0) (is-near sum (nth 20 sums) 1d-15) (is-near sum (nth 7 sums) 1d-15))
                                 (return-from number-of-real-sum
                                   (cond ((< (reduce 'max sizes) (* 1d3 (abs sum))) (values sum t))
                                         ((or (< i 1000) (not is-sample)) (sum-in-many-digits f k from i)))))
                                ((and (= i 40) (is-of-one-sign term from))
                                 (multiple-value-bind (value is-sure) (sum-by-integral f k from)
                                   (return-from number-of-real-sum (if is-sure (values value t) (slow-sum term from))))))))
               (and (become-smaller (nreverse sizes)) (drawn-to-limit (nreverse (subseq sums 0 41)))))))))
; In doubles nothing is left of e^-30, of whose terms the largest are 10^11.
(defun sum-in-many-digits (f k from least-count)
  (let ((sum 0) (size 0) (small-ones 0))
    (dotimes (i (+ least-count 1000))
      (let ((v (or (fraction-at (maxima-substitute (+ from i) k f)) (return))))
        (incf sum v)
        (setq size (max size (abs v)) small-ones (if (<= (abs v) (* (expt 10 -17) (max (abs sum) (* size (expt 10 -80))))) (1+ small-ones) 0))
        (when (and (> i least-count) (> small-ones 7)) (return (values (if (< (abs sum) (* size (expt 10 -80))) 0d0 ($float ($bfloat (number-of sum)))) t)))))))
; After Gregory: all terms from a place on are the integral from there and a half of the first term, but for some of the
; differences between them. Smooth ones have the same sum by any two places behind their peaks, and cos(pi n)^2/n^2 has not.
(defun sum-by-integral (f k from &aux (last (ceiling (reduce 'max (peaks-and-borders f k from nil) :initial-value from))))
  (flet ((sum-by (place)
           (let ((terms (loop for i from from to (+ place 6) collect (or (with-value (k (float i 1d0)) (real-at f)) (return-from sum-by-integral nil)))))
             (multiple-value-bind (rest is-sure) (number-of-real-integral f k place '$inf)
               (unless is-sure (return-from sum-by-integral nil))
               (loop with following = (nthcdr (- place from) terms) for part in '(1/2 -1/12 1/24 -19/720 3/160 -863/60480)
                     do (incf rest (* part (car following))) (setq following (loop for (a b) on following while b collect (- b a))))
               (loop repeat (- place from) for term in terms do (incf rest term))
               rest))))
    (when (< last 1d5)
      (let ((near (sum-by (+ last 100))) (far (sum-by (+ last 200)))) (if (is-near near far 1d-9) (surely far (- far near)))))))
; Times its place, of some beside each other: sin(3 n) takes 22 of them to turn.
(defun largest-of-terms (term from)
  (let ((sizes (loop for i from from repeat 25 collect (let ((v (funcall term i))) (and v (* from (abs v)))))))
    (and (notany 'null sizes) (reduce 'max sizes))))
(defun is-of-one-sign (term from)
  (let* ((values (loop for i from 50 to 60 collect (or (funcall term (+ from i)) 0d0)))
         (least (* 1d-9 (reduce 'max values :key 'abs))))
    (or (notany (lambda (v) (< v (- least))) values) (notany (lambda (v) (> v least)) values))))

; Sums of 2^n terms, drawn to their limit after Richardson. Those of 1000^k/k! e^-1000 begin with many zeros.
(defun slow-sum (term from &optional (most-doublings 13))
  (let ((rows nil) (sums nil) (sum 0d0) (i from) (previous nil))
    (loop for level from 3 to most-doublings
          do (loop while (< i (+ from (expt 2 level))) do (let ((v (funcall term i))) (unless v (return-from slow-sum nil)) (incf sum v)) (incf i))
             (when (and previous (/= sum 0) (is-near sum (car previous) 1d-14)) (return-from slow-sum (surely sum (- sum (car previous)))))
             (push sum sums)
             (let ((row (list sum)) (power 2d0))
               (dolist (former previous) (push (/ (- (* power (car row)) former) (- power 1)) row) (setq power (* power 2)))
               (setq row (nreverse row))
               (when (and previous (/= sum 0) (> level 7) (is-near (car (last row)) (car (last previous)) 1d-11))
                 (return-from slow-sum (surely (car (last row)) (- (car (last row)) (car (last previous))))))
               (setq previous row)
               (push (car (last row)) rows)))
    ; Those of n^(-3/2) come by other powers of 2, which are found as well.
    ; What is still to come has the sign of what came last.
    (flet ((drawn (values)
             (multiple-value-bind (value is-sure) (drawn-to-limit (reverse values))
               (values value (and is-sure (> (* (- value sum) (signum (- sum (cadr sums)))) (* -1d-12 (abs sum))))))))
      (multiple-value-bind (value is-sure) (drawn sums) (if is-sure (values value t) (drawn rows))))))

(defun product-of (f k from to)
  (cond ((or (is-list from) (is-list to)) (for-each-entry 'product-of f k from to))
        ((and (integerp from) (integerp to) (< (- to from) 5000)) (product-of-all (terms-of f k from to)))
        ((eq to '$inf)
         (let* ((n (letter-for (list f))) (value (or (in-time (one-limit (closed-product f k from n) n '$inf nil)) (refuse "unsure"))))
           (if (member value '($inf $minf)) (refuse "diverges") value)))
        (t (with-first-places (closed-product f k from to) 'product-of f k from to))))
(defun closed-product (f k from to)
  (need "simplify_sum")
  (let* ((*is-generic* t) (value (let (($simpproduct t)) (attempted '$simplify_product (list '(%product simp) f k from to)))))
    (if (and value (not (has-noun value '%product)) (is-sum-for-all value f k from to '*)) value (refuse "unsure"))))
